import type { ParseKeys } from 'i18next';

const TEXTS: Record<string, ParseKeys> = {
  MEETING_ROOM_NOT_AVAILABLE: 'guest.errors.roomNotAvailable',
  SERVER_UNREACHABLE: 'guest.errors.unreachable',
  SERVER_TIMEOUT: 'guest.errors.timeout',
  BAD_PASSCODE: 'guest.errors.wrongPasscode',
  TOO_MANY_TRIES: 'guest.errors.tooManyTries',
  NO_GUESTS: 'guest.errors.notAllowed',
  NO_NAME: 'guest.errors.noName',
  NOT_FOUND: 'guest.errors.linkNoLongerValid',
};

/** The key of the text for a code, which may be anything that the service says. */
export function joinErrorKey(code: string): ParseKeys {
  return (Object.hasOwn(TEXTS, code) && TEXTS[code]) || 'guest.errors.joinFailed';
}
