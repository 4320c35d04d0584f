import { ALL_LANGUAGES } from '../../../core/constants';
import { normaliseLanguageCode } from '../../../core/net';

/** What a guest may choose: what the meeting offers, else everything, and of it only what is allowed. */
export function offeredLanguageCodes(
  allowed: readonly string[],
  catalogue: readonly string[],
): string[] {
  const offered = catalogue.length > 0 ? [...catalogue] : ALL_LANGUAGES.map(({ code }) => code);
  return allowed.length > 0 ? offered.filter((code) => allowed.includes(code)) : offered;
}

/** What a guest most likely speaks: what somebody has said of them, else what their browser does. */
export function pickDefaultLanguage(
  suggested: string | undefined,
  allowed: readonly string[],
  interfaceLanguage: string | undefined,
  catalogue: readonly string[],
): string {
  const offered = offeredLanguageCodes(allowed, catalogue);
  const own = navigator.languages.map(normaliseLanguageCode);
  const candidates = [suggested, ...own, allowed[0], interfaceLanguage, 'es'];
  return candidates.find((code) => code && offered.includes(code)) ?? offered[0] ?? 'es';
}
