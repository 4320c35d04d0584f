import { useTranslation } from 'react-i18next';
import { OriginalVoiceCard } from './OriginalVoiceCard';
import { SettingsPage } from './SettingsPage';

export function OriginalVoiceSettingsScreen() {
  const { t } = useTranslation();
  return (
    <SettingsPage title={t('settings.originalVoice.title')}>
      <OriginalVoiceCard hasScale />
    </SettingsPage>
  );
}
