import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

export const REFERRAL_TABLES = `
  CREATE TABLE IF NOT EXISTS referrals (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL,
    email TEXT NOT NULL COLLATE NOCASE,
    created_at INTEGER NOT NULL,
    UNIQUE (owner_id, email)
  );
`;

/** An invitation, with the account that its address has by now and whoever invited it before. */
export interface Referral {
  id: string;
  email: string;
  account_id: string | null;
  earlier_id: string | null;
}

export type Referrals = ReturnType<typeof createReferrals>;

export function createReferrals({ database }: DataFile) {
  const of = database.prepare<[string], Referral>(
    `SELECT id, email,
       (SELECT id FROM users WHERE users.email = own.email) AS account_id,
       (SELECT id FROM referrals earlier
        WHERE earlier.email = own.email AND earlier.rowid < own.rowid) AS earlier_id
     FROM referrals own WHERE owner_id = ? ORDER BY created_at DESC, rowid DESC`,
  );
  const add = database.prepare(
    'INSERT OR IGNORE INTO referrals (id, owner_id, email, created_at) VALUES (?, ?, ?, ?)',
  );
  const forget = database.prepare('DELETE FROM referrals WHERE owner_id = ?');
  const ownerOf = database
    .prepare<[string], string>('SELECT id FROM users WHERE SUBSTR(id, 1, 8) = LOWER(?)')
    .pluck();
  const isReferred = database
    .prepare<[string], number>('SELECT 1 FROM referrals WHERE email = ?')
    .pluck();
  return {
    /** A code is the beginning of its owner's id. */
    codeOf: (userId: string) => userId.slice(0, 8).toUpperCase(),
    ownerOf: (code: string) => ownerOf.get(code),
    isReferred: (email: string) => isReferred.get(email) !== undefined,
    of: (ownerId: string) => of.all(ownerId),
    add(ownerId: string, email: string): void {
      add.run(randomUUID(), ownerId, email, Date.now());
    },
    forget: (ownerId: string) => forget.run(ownerId),
  };
}
