import { useTranslation } from 'react-i18next';
import { Button, Dialog } from '../../core/ui';

/** Accounts are only made where the consents are asked for, so every way out leads there. */
export function SignUpFirstDialog({ onContinue }: { onContinue(): void }) {
  const { t } = useTranslation();
  return (
    <Dialog
      title={t('legal.needAccountFirstTitle')}
      onClose={onContinue}
      actions={
        <Button variant="primary" onClick={onContinue}>
          {t('register.title')}
        </Button>
      }
    >
      {t('legal.needAccountFirst')}
    </Dialog>
  );
}
