const CODE_IN_LINK = [/\/j\/([0-9]{9})/, /meet\/([0-9]{9})/];

/** The nine digits of a join link, or of what somebody typed. */
export function parseMeetingCode(text: string): string | undefined {
  for (const pattern of CODE_IN_LINK) {
    const code = text.match(pattern)?.[1];
    if (code) return code;
  }
  const isOtherLink = /^\s*[a-z]+:\/\//i.test(text);
  return isOtherLink ? undefined : normalizeMeetingCode(text);
}

/** Digits may be written in groups. */
export function normalizeMeetingCode(text: string): string | undefined {
  const digits = text.replace(/[^0-9]/g, '');
  return digits.length === 9 ? digits : undefined;
}

/** What lets an invited person into the meeting of a link. */
export function parseInviteToken(text: string): string | undefined {
  const token = text.match(/[?&]t=([^&\s]+)/)?.[1];
  return token && safeDecodeUri(token);
}

/** A text with a malformed escape stays what it is. */
export function safeDecodeUri(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
