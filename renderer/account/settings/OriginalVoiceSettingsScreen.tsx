import { useTranslation } from 'react-i18next';
import { SettingsPage } from '../../core/SettingsPage';
import { OriginalVoiceCard } from './OriginalVoiceCard';

export function OriginalVoiceSettingsScreen() {
  const { t } = useTranslation();
  return (
    <SettingsPage title={t('settings.originalVoice.title')}>
      <OriginalVoiceCard hasScale />
    </SettingsPage>
  );
}
