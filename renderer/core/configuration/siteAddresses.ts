import { parseLanguageCode } from '../net';

const HOME_LANGUAGES = ['ar', 'de', 'en', 'es', 'fr', 'it', 'ja', 'ko', 'pl', 'pt', 'ru', 'zh'];
const PAGE_LANGUAGES = [...HOME_LANGUAGES, 'nl'];

/** The start of the product's site in a person's language, else in English. */
export function siteHomeUrl(language: string | null | undefined, base: string): string {
  return `${base}/${siteLanguage(language, HOME_LANGUAGES)}`;
}

/** One page of the site, such as "privacy". There are more languages of them. */
export function sitePageUrl(
  language: string | null | undefined,
  base: string,
  page: string,
): string {
  return `${base}/${siteLanguage(language, PAGE_LANGUAGES)}/${page}`;
}

function siteLanguage(language: string | null | undefined, known: string[]): string {
  const code = parseLanguageCode(language);
  return code && known.includes(code) ? code : 'en';
}
