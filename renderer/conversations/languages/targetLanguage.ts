import { getUserLanguage } from '../../core/storage';

let preferredLanguage: () => string | null | undefined = () => null;

/** Translations of what arrives go into the language that this answers. */
export function setPreferredLanguageGetter(getter: typeof preferredLanguage): void {
  preferredLanguage = getter;
}

/** Where the profile names no language, the screens' own. */
export function getAutoTranslateTarget(): string | null {
  return preferredLanguage() || getUserLanguage() || null;
}
