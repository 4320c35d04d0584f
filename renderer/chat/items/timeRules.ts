import type { MessageRow } from '../../../bridge';
import { ageOfMessage } from '../../core/times';

export const EDIT_WINDOW_MS = 15 * 60 * 1000;
export const DELETE_FOR_EVERYONE_WINDOW_MS = 60 * 60 * 1000;

/** One's own texts, for a quarter of an hour. */
export function canEditMessage(row: MessageRow, now: number): boolean {
  const isText = !row.message_type || row.message_type === 'text';
  return isText && isOwnWithin(row, now, EDIT_WINDOW_MS);
}

/** One's own messages, for an hour. */
export function canDeleteMessageForEveryone(row: MessageRow, now: number): boolean {
  return isOwnWithin(row, now, DELETE_FOR_EVERYONE_WINDOW_MS);
}

function isOwnWithin({ is_local, sent_at }: MessageRow, now: number, windowMs: number): boolean {
  // Very old rows hold the date as text.
  return is_local === 1 && ageOfMessage(new Date(sent_at).getTime(), now) <= windowMs;
}
