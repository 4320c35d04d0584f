/*
 * Lets the person choose the preferred language of their profile, without changing the language of
 * the screens. The languages on offer are named in their own language and in that of the screens,
 * then drawn by LanguageList. A choice is saved first, and only a successful save leads back to
 * the screen before.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { useAvailableLanguages } from '../../core/configuration';
import { logger } from '../../core/log';
import { SettingsPage } from '../../core/SettingsPage';
import { AuthStore } from '../../core/session';
import { Card, Spinner, showAlert, useIsShown } from '../../core/ui';
import { appLanguageName, translatedName } from './appLanguageNames';
import { LanguageList } from './LanguageList';

/** The language in which others meet the person. That of the screens stays as it is. */
export function LanguageSelectScreen() {
  const { t, i18n } = useTranslation();
  const navigate = useNavigate();
  const isShown = useIsShown();
  // Read from the store, so the mark in the list moves when the profile changes. Spanish counts as
  // chosen while the profile has no language.
  const selected = AuthStore((state) => state.user?.preferredLanguage) || 'es';
  const [isSaving, setIsSaving] = useState(false);
  const languages = useAvailableLanguages()
    .map(appLanguageName)
    .map((language) => ({
      code: language.code,
      name: language.nativeName,
      translatedName: translatedName(language, i18n.language),
    }));

  async function choose(code: string) {
    // Choosing the marked language saves nothing and simply goes back.
    if (code === selected) return navigate(-1);
    setIsSaving(true);
    // The list is disabled during this wait, so a second choice can't overtake the first.
    const isSaved = await saveLanguage(code);
    setIsSaving(false);
    // The person may have gone elsewhere meanwhile.
    if (!isSaved) showAlert(t('account.language.updateFailed'));
    else if (isShown()) navigate(-1);
  }

  return (
    <SettingsPage title={t('account.language.select')}>
      <p className="settings-page-text">{t('account.language.description')}</p>
      {isSaving && (
        <p className="settings-page-text" role="status">
          <Spinner label="" /> {t('account.language.updating')}
        </p>
      )}
      <Card>
        <LanguageList
          languages={languages}
          selected={selected}
          disabled={isSaving}
          onChoose={choose}
        />
      </Card>
    </SettingsPage>
  );
}

async function saveLanguage(code: string): Promise<boolean> {
  logger.general.log(`Cambiando idioma a: ${code}`);
  // The result tells whether the profile was saved. It is logged here and handed on, and the
  // caller decides what the person sees.
  const isSaved = await AuthStore.getState().updateProfile({ preferredLanguage: code });
  if (isSaved) logger.general.log(`Idioma cambiado exitosamente a: ${code}`);
  else logger.general.error('Error cambiando idioma');
  return isSaved;
}
