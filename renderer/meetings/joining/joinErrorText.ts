import type { ParseKeys } from 'i18next';
import { MEETING_ROOM_ERRORS, MeetingErrorCodes } from '../../core/meetings';

const TEXTS = new Map<string, ParseKeys>([
  [MEETING_ROOM_ERRORS.NOT_AVAILABLE, 'meetings.prejoin.roomNotAvailable'],
  [MeetingErrorCodes.BAD_PASSCODE, 'meetings.errors.wrongPasscode'],
  [MeetingErrorCodes.TOO_MANY_TRIES, 'meetings.errors.tooManyTries'],
  [MeetingErrorCodes.NO_GUESTS, 'meetings.errors.notAllowed'],
  [MeetingErrorCodes.NOT_FOUND, 'meetings.errors.linkNoLongerValid'],
]);

/** What the person reads when a join fails. */
export function joinErrorText(code: string | undefined, t: (key: ParseKeys) => string): string {
  return t(TEXTS.get(code ?? '') ?? 'meetings.errors.joinFailed');
}
