import { MEETINGS_WEB_BASE } from '../constants';
import { toPlainDigits } from '../helpers';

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
function normalizeMeetingCode(text: string): string | undefined {
  const digits = toPlainDigits(text).replace(/[^0-9]/g, '');
  return digits.length === 9 ? digits : undefined;
}

/** Of the meeting that a media room belongs to. */
export function joinCodeOfRoom(roomName: string): string {
  return roomName.replace(/^meeting_/, '');
}

/** Six letters and digits, also when they were copied with the blank before them, or typed wide. */
export function normalizePasscode(text: string): string {
  const plain = toPlainDigits(text).normalize('NFKC');
  return plain.replace(/\s/g, '').toUpperCase().slice(0, 6);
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

/** As people read it out: "439 812 007". */
export function formatMeetingCode(text: string): string {
  return text.replace(/[^0-9]/g, '').replace(/([0-9]{3})(?=[0-9])/g, '$1 ');
}

/** Opens the meeting in any browser; with a token, as the invited person. */
export function buildJoinUrl(joinCode: string, inviteToken?: string): string {
  const link = `${MEETINGS_WEB_BASE.replace(/\/+$/, '')}/j/${joinCode}`;
  return inviteToken ? `${link}?t=${encodeURIComponent(inviteToken)}` : link;
}
