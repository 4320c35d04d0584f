import { isLanguage } from '../configuration';
import type { User } from '../data';
import { textOf } from '../http';

const FALLBACK_LANGUAGE = 'en';

export interface CallLanguages {
  caller: string;
  callee: string;
  /** Why the call isn't held in the languages that were asked for. */
  notice?: string;
}

/**
 * The languages of a call. Overrides are what the caller chose for this call alone; without one the
 * languages of the people hold.
 */
export function chooseLanguages(
  request: Record<string, unknown>,
  caller: User,
  callee: User,
): CallLanguages {
  const first = (...codes: unknown[]) =>
    codes.map(textOf).find((code) => isLanguage(code)) ?? FALLBACK_LANGUAGE;
  const isRefused = (code: unknown) => textOf(code) !== '' && !isLanguage(textOf(code));

  const { caller_language_override: callerOverride, callee_language_override: calleeOverride } =
    request;
  const languages: CallLanguages = {
    caller: first(callerOverride, request.caller_language, caller.preferred_language),
    callee: first(calleeOverride, request.callee_language, callee.preferred_language),
  };
  if (isRefused(calleeOverride)) languages.notice = 'callee_language_override_unsupported';
  else if (isRefused(callerOverride)) languages.notice = 'caller_language_override_unsupported';
  else if (isRefused(request.callee_language)) {
    languages.notice = 'callee_profile_language_unsupported';
  }
  return languages;
}
