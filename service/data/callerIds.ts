import type { DataFile } from './dataFile';

export const CALLER_ID_TABLES = `
  CREATE TABLE IF NOT EXISTS caller_ids (
    user_id TEXT NOT NULL,
    phone TEXT NOT NULL,
    channel TEXT NOT NULL,
    asked_at INTEGER NOT NULL,
    verified_at INTEGER,
    PRIMARY KEY (user_id, phone)
  ) WITHOUT ROWID;
`;

/** A telephone that a person says is theirs. */
export interface CallerId {
  user_id: string;
  phone: string;
  /** How the code was sent. */
  channel: 'sms' | 'call';
  asked_at: number;
  /** Null until the code came back. */
  verified_at: number | null;
}

export type CallerIds = ReturnType<typeof createCallerIds>;

export function createCallerIds({ database }: DataFile) {
  const find = database.prepare<[string, string], CallerId>(
    'SELECT * FROM caller_ids WHERE user_id = ? AND phone = ?',
  );
  const current = database.prepare<[string], CallerId>(
    `SELECT * FROM caller_ids WHERE user_id = ?
     ORDER BY verified_at IS NULL, asked_at DESC LIMIT 1`,
  );
  const ask = database.prepare(
    `INSERT INTO caller_ids (user_id, phone, channel, asked_at) VALUES (?, ?, ?, ?)
     ON CONFLICT DO UPDATE SET channel = excluded.channel, asked_at = excluded.asked_at`,
  );
  const verify = database.prepare(
    'UPDATE caller_ids SET verified_at = ? WHERE user_id = ? AND phone = ?',
  );
  const forgetOthers = database.prepare('DELETE FROM caller_ids WHERE user_id = ? AND phone <> ?');

  return {
    find: (userId: string, phone: string) => find.get(userId, phone),
    /** The verified number; without one, the newest that waits for its code. */
    of: (userId: string) => current.get(userId),
    ask: (userId: string, phone: string, channel: CallerId['channel']) =>
      ask.run(userId, phone, channel, Date.now()),

    /** Takes the place of the number that was verified before. */
    verify(userId: string, phone: string): void {
      verify.run(Date.now(), userId, phone);
      forgetOthers.run(userId, phone);
    },

    forget: (userId: string) => forgetOthers.run(userId, ''),
  };
}
