/** Whether a call has to be translated. */
export function languagesDiffer(
  one: string | null | undefined,
  other: string | null | undefined,
): boolean {
  return one !== other;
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
