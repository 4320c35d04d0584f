import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

export const SESSION_TABLES = `
  CREATE TABLE IF NOT EXISTS sessions (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL,
    device_id TEXT NOT NULL,
    device_name TEXT,
    user_agent TEXT,
    address TEXT,
    created_at INTEGER NOT NULL,
    closed_at INTEGER
  );
  CREATE TABLE IF NOT EXISTS sessions_closed_from_afar (session_id TEXT PRIMARY KEY);
  CREATE INDEX IF NOT EXISTS open_sessions ON sessions (user_id) WHERE closed_at IS NULL;
`;

/** One device on which an account is signed in. */
export interface Session {
  id: string;
  user_id: string;
  device_id: string;
  device_name: string | null;
  user_agent: string | null;
  address: string | null;
  created_at: number;
  closed_at: number | null;
}

export type Sessions = ReturnType<typeof createSessions>;

export function createSessions({ database }: DataFile) {
  const byId = database.prepare<[string], Session>('SELECT * FROM sessions WHERE id = ?');
  const openOf = database.prepare<[string], Session>(
    'SELECT * FROM sessions WHERE user_id = ? AND closed_at IS NULL ORDER BY created_at, rowid',
  );
  const add = database.prepare(
    `INSERT INTO sessions (id, user_id, device_id, device_name, user_agent, address, created_at)
     VALUES (@id, @user_id, @device_id, @device_name, @user_agent, @address, @created_at)`,
  );
  const close = database.prepare(
    'UPDATE sessions SET closed_at = ? WHERE id = ? AND closed_at IS NULL',
  );
  const noteFromAfar = database.prepare('INSERT INTO sessions_closed_from_afar VALUES (?)');
  const fromAfar = database.prepare('SELECT 1 FROM sessions_closed_from_afar WHERE session_id = ?');
  return {
    /** The session while it is open. */
    open(id: string): Session | undefined {
      const session = byId.get(id);
      return session?.closed_at === null ? session : undefined;
    },
    /** Oldest first. */
    openOf: (userId: string) => openOf.all(userId),
    add(session: Omit<Session, 'id' | 'created_at' | 'closed_at'>): Session {
      const row = { ...session, id: randomUUID(), created_at: Date.now(), closed_at: null };
      add.run(row);
      return row;
    },
    /** The person may have closed it in the list of their devices. */
    close(id: string, { isFromAfar = false } = {}): void {
      const { changes } = close.run(Date.now(), id);
      if (changes > 0 && isFromAfar) noteFromAfar.run(id);
    },
    wasClosedFromAfar: (id: string) => fromAfar.get(id) !== undefined,
  };
}
