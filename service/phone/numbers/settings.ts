/*
 * Turns an untyped request body into a partial update of a phone number, or into an error code at
 * the first field that fails. Only keys present in the body lead to changes, and the number passed
 * in is not modified.
 */
import { isLanguage } from '../../configuration';
import type { PhoneNumber, PhoneNumberChanges } from '../../data';
import { textOf } from '../../http';

/** Where calls to a number may go; everything here but an assistant. */
export const ANSWER_MODES = ['off', 'forward', 'app'];
const MAX_ORIGINAL_VOLUME = 40;
const E164 = /^\+[1-9]\d{6,14}$/;

/** What somebody wants changed of a number's settings, or the code of what is wrong with it. */
export function readSettings(
  number: PhoneNumber,
  body: Record<string, unknown>,
): PhoneNumberChanges | string {
  const changes: PhoneNumberChanges = {};
  if ('answer_mode' in body) {
    changes.answer_mode = textOf(body.answer_mode);
    if (!ANSWER_MODES.includes(changes.answer_mode)) return 'answer_mode_not_available';
  }
  if ('forward_to' in body) changes.forward_to = textOf(body.forward_to) || null;
  // The merged result is checked, because mode and target may come in separate requests. 'forward'
  // alone passes if the stored target is valid, and clearing the target of a forwarding number
  // fails.
  const { answer_mode: mode, forward_to: target } = { ...number, ...changes };
  if ((target || mode === 'forward') && !E164.test(target ?? '')) return 'bad_forward_number';
  for (const name of ['caller_language', 'answer_language'] as const) {
    if (!(name in body)) continue;
    // An empty text clears the language and skips the check.
    changes[name] = textOf(body[name]) || null;
    if (changes[name] && !isLanguage(changes[name])) return 'language_pair_not_supported';
  }
  if ('original_volume' in body) {
    const volume = Number(body.original_volume);
    const isVolume = Number.isInteger(volume) && volume >= 0 && volume <= MAX_ORIGINAL_VOLUME;
    if (!isVolume) return 'bad_original_volume';
    changes.original_volume = volume;
  }
  const isOthers = (id: unknown) => id !== number.owner_id;
  if (Array.isArray(body.ring_users) && body.ring_users.some(isOthers)) return 'bad_ring_user';
  return changes;
}
