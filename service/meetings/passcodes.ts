import { randomInt } from 'node:crypto';
import { isPassword } from '../account';
import type { Meeting } from '../data';

const LENGTH = 6;
/** Without characters that are taken for one another. */
const CHARACTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789';
const MAX_TRIES = 5;
const TRIES_LAPSE_AFTER_MS = 5 * 60_000;

export function newPasscode(): string {
  return Array.from({ length: LENGTH }, () => CHARACTERS[randomInt(CHARACTERS.length)]).join('');
}

/** Checks passcodes, and soon stops doing so for those who guess. */
export function createPasscodeCheck() {
  const tries = new Map<string, { count: number; lapsesAt: number }>();

  function forgetLapsed(): void {
    for (const [key, { lapsesAt }] of tries) if (lapsesAt < Date.now()) tries.delete(key);
  }

  /** Why somebody can't come in with what they gave, if so. */
  return async (meeting: Meeting, passcode: string, who: string): Promise<string | null> => {
    if (meeting.passcode_hash === null) return null;
    forgetLapsed();
    const key = `${meeting.id} ${who}`;
    const former = tries.get(key);
    if (former && former.count >= MAX_TRIES) return 'TOO_MANY_TRIES';
    // Whoever doesn't know yet that one is needed has guessed nothing.
    if (passcode === '') return 'BAD_PASSCODE';
    // Counted first: many guesses can arrive before the first one is judged.
    const count = (former?.count ?? 0) + 1;
    tries.set(key, { count, lapsesAt: Date.now() + TRIES_LAPSE_AFTER_MS });
    if (!(await isPassword(passcode.toUpperCase(), meeting.passcode_hash))) return 'BAD_PASSCODE';
    tries.delete(key);
    return null;
  };
}
