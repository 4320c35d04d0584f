import i18next from 'i18next';
import { getLanguageByCode } from '../../core/constants';
import { showNotice } from '../../core/notices';

/** Whether a call has to be translated. */
export function languagesDiffer(
  one: string | null | undefined,
  other: string | null | undefined,
): boolean {
  return one !== other;
}

/** For a call that rings here: it can only be translated between two languages that are known. */
export function incomingLanguagePair(own?: string | null, caller?: string | null) {
  const [source, target] = [own || undefined, caller || undefined];
  return { source, target, sePuedeTraducir: Boolean(source && target && source !== target) };
}

const NOTICES = {
  callee_language_override_unsupported: 'call.languageNotice.calleeUnsupported',
  caller_language_override_unsupported: 'call.languageNotice.callerUnsupported',
  callee_profile_language_unsupported: 'call.languageNotice.calleeProfileUnsupported',
} as const;

/** The text that explains why the service translates otherwise than it was asked to. */
export function languageNoticeKey(code: string | null | undefined) {
  const known = Object.entries(NOTICES).find(([name]) => name === code?.trim());
  return known?.[1] ?? null;
}

/** Tells the caller once why the call is translated otherwise than they asked. */
export function showLanguageNotice(
  code: string | null | undefined,
  languages: { caller?: string | null; callee?: string | null },
): void {
  const key = languageNoticeKey(code);
  if (!key) return;
  const isAboutCaller = key === NOTICES.caller_language_override_unsupported;
  const language = isAboutCaller ? languages.caller : languages.callee;
  showNotice(i18next.t(key, { idioma: getLanguageByCode(language ?? '').name }), 'warning');
}
