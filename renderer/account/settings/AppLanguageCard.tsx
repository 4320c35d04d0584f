/*
 * Shows the language of the screens in a row that opens into a list. Choosing one closes the list
 * and starts two things side by side: loading the new texts and saving the preference in the
 * profile.
 */
import i18next from 'i18next';
import { Globe } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useAvailableLanguages } from '../../core/configuration';
import { getLanguageByCode } from '../../core/constants';
import { changeAppLanguage } from '../../core/language';
import { logger } from '../../core/log';
import { showErrorNotice } from '../../core/notices';
import { AuthStore } from '../../core/session';
import { Card, SettingRow } from '../../core/ui';
import { appLanguageName } from './appLanguageNames';
import { LanguageList } from './LanguageList';

/** The language of the screens, in which others then also meet the person. */
export function AppLanguageCard() {
  const { t, i18n } = useTranslation();
  const languages = useAvailableLanguages();
  const [isOpen, setIsOpen] = useState(false);
  // The list closes at once, without waiting for the change, which reports a failed save by
  // itself.
  const choose = (code: string) => {
    setIsOpen(false);
    void changeLanguage(code);
  };
  return (
    <Card heading={t('account.sections.language')}>
      <SettingRow
        icon={<Globe size={18} />}
        label={t('account.language.title')}
        isOpen={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {appLanguageName(getLanguageByCode(i18n.language)).nativeName}
      </SettingRow>
      {isOpen && <LanguageList languages={languages} selected={i18n.language} onChoose={choose} />}
    </Card>
  );
}

async function changeLanguage(code: string): Promise<void> {
  // Before its texts are here: of two languages, the one whose texts take longer may be the first.
  const saving = AuthStore.getState().updateProfile({ preferredLanguage: code });
  await changeAppLanguage(code);
  logger.general.log(`Language changed to ${code}`);
  // The saving began earlier and is only awaited here. If it fails, the screens keep the new
  // language and a notice, by now in that language, says that it wasn't saved.
  if (await saving) return;
  logger.general.error('Could not save the language on the server');
  showErrorNotice(i18next.t('account.language.updateFailed'));
}
