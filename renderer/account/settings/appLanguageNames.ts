import type { Language } from '../../core/constants';
import { formatLocale } from '../../core/helpers';

interface AppLanguageName {
  code: string;
  /** In English. */
  name: string;
  nativeName: string;
}

const APP_LANGUAGE_NAMES: readonly AppLanguageName[] = [
  { code: 'es', name: 'Spanish', nativeName: 'Español' },
  { code: 'en', name: 'English', nativeName: 'English' },
  { code: 'fr', name: 'French', nativeName: 'Français' },
  { code: 'de', name: 'German', nativeName: 'Deutsch' },
  { code: 'it', name: 'Italian', nativeName: 'Italiano' },
  { code: 'pt', name: 'Portuguese', nativeName: 'Português' },
  { code: 'pl', name: 'Polish', nativeName: 'Polski' },
  { code: 'ro', name: 'Romanian', nativeName: 'Română' },
  { code: 'zh', name: 'Chinese', nativeName: '中文' },
  { code: 'ja', name: 'Japanese', nativeName: '日本語' },
  { code: 'ko', name: 'Korean', nativeName: '한국어' },
  { code: 'ar', name: 'Arabic', nativeName: 'العربية' },
  { code: 'ru', name: 'Russian', nativeName: 'Русский' },
];

/** An offered language that the table lacks keeps the name under which it is offered. */
export function appLanguageName({ code, name }: Language): AppLanguageName {
  return (
    APP_LANGUAGE_NAMES.find((language) => language.code === code) ?? {
      code,
      name,
      nativeName: name,
    }
  );
}

/** Nothing where it would only repeat the language's own name. */
export function translatedName(
  { code, name, nativeName }: AppLanguageName,
  uiLanguage: string,
): string | undefined {
  if (name === nativeName) return undefined;
  const names = new Intl.DisplayNames([formatLocale(uiLanguage)], { type: 'language' });
  const translated = names.of(code) ?? name;
  const isSame = translated.localeCompare(nativeName, uiLanguage, { sensitivity: 'accent' }) === 0;
  return isSame ? undefined : translated;
}
