import { ok, type Router } from './http';

/** The languages in which people can speak and read, by their own names. */
const LANGUAGES: Record<string, string> = {
  es: 'Español',
  en: 'English',
  fr: 'Français',
  de: 'Deutsch',
  it: 'Italiano',
  pt: 'Português',
  ru: 'Русский',
  zh: '中文',
  ja: '日本語',
  ar: 'العربية',
  ko: '한국어',
  pl: 'Polski',
  uk: 'Українська',
};

export function isLanguage(code: string): boolean {
  return Object.hasOwn(LANGUAGES, code);
}

export function languageName(code: string): string {
  return LANGUAGES[code] ?? code;
}

/** The languages as pages read them. */
export const OFFERED_LANGUAGES = Object.fromEntries(
  Object.entries(LANGUAGES).map(([code, name]) => [code, { name }]),
);

export function addConfigurationCalls(router: Router): void {
  router.open('GET', '/get-config-mobile', () => ok({ languages: OFFERED_LANGUAGES, configs: [] }));
}
