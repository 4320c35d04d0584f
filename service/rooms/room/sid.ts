import { randomBytes } from 'node:crypto';

/** Ids as the room client expects them: what they belong to, then letters and digits. */
export function newSid(kind: 'RM' | 'PA' | 'TR'): string {
  return `${kind}_${randomBytes(8).toString('hex')}`;
}
