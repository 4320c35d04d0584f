import { Languages } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { SettingsPage } from '../../core/SettingsPage';
import { getAutoTranslate, setAutoTranslate } from '../../core/storage';
import { Card, SettingRow, Switch } from '../../core/ui';

/** Whether messages in other languages are translated as they arrive. */
export function MessageTranslationSettingsScreen() {
  const { t } = useTranslation();
  const [isOn, setIsOn] = useState(getAutoTranslate);

  function change(on: boolean) {
    try {
      setAutoTranslate(on);
      setIsOn(on);
    } catch (error) {
      logger.messaging.error('Error updating auto-translate:', error);
      showErrorNotice(t('common.errorSavingSetting'));
    }
  }

  return (
    <SettingsPage title={t('settings.translation.title')}>
      <Card heading={t('settings.translation.title')}>
        <SettingRow
          icon={<Languages size={18} />}
          label={t('settings.translation.autoTranslate')}
          description={t('settings.translation.autoTranslateDescription')}
          control={
            <Switch
              label={t('settings.translation.autoTranslate')}
              checked={isOn}
              onChange={change}
            />
          }
        />
      </Card>
    </SettingsPage>
  );
}
