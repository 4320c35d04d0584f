import { parseLanguageCode } from '../net';
import { AuthStore } from './authStore';

/** The language that the person has chosen as theirs, by its short code. */
export function useProfileLanguage(): string | undefined {
  return parseLanguageCode(AuthStore((state) => state.user?.preferredLanguage));
}

export function useProfileLanguageOr(fallback: string): string {
  return useProfileLanguage() ?? fallback;
}
