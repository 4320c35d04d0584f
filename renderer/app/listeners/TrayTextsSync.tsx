import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { desktopApi, hasDesktop } from '../../core/desktop';

/** The tray's menu speaks the language of the screens. */
export function TrayTextsSync() {
  const { t } = useTranslation();
  useEffect(() => {
    if (!hasDesktop()) return;
    void desktopApi.ponerLosTextosDeLaBandeja({ mostrar: t('tray.show'), salir: t('tray.quit') });
  }, [t]);
  return null;
}
