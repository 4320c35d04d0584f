import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../Button';
import { Dialog } from '../Dialog';

/** Tells something that must not be missed. Open as long as it is there. */
export function AlertDialog(props: { children: ReactNode; onClose: () => void }) {
  const { t } = useTranslation();
  const understood = <Button onClick={props.onClose}>{t('common.understood')}</Button>;
  return <Dialog title={props.children} actions={understood} onClose={props.onClose} />;
}
