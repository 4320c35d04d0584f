import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

export const USER_TABLES = `
  CREATE TABLE IF NOT EXISTS users (
    id TEXT PRIMARY KEY,
    email TEXT UNIQUE COLLATE NOCASE,
    username TEXT UNIQUE COLLATE NOCASE,
    display_name TEXT,
    password_hash TEXT,
    google_subject TEXT UNIQUE,
    picture_id TEXT,
    preferred_language TEXT,
    voice_gender TEXT,
    email_confirmed_at INTEGER,
    is_hidden INTEGER NOT NULL DEFAULT 0,
    last_seen_at INTEGER,
    deletion_asked_at INTEGER,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
`;

export interface User {
  id: string;
  email: string | null;
  /** Chosen after the sign-up; until then nobody finds the account. */
  username: string | null;
  display_name: string | null;
  password_hash: string | null;
  google_subject: string | null;
  picture_id: string | null;
  preferred_language: string | null;
  voice_gender: string | null;
  /** Lies in the future while the address still waits for its confirmation. */
  email_confirmed_at: number | null;
  is_hidden: number;
  last_seen_at: number | null;
  deletion_asked_at: number | null;
  created_at: number;
  updated_at: number;
}

/** What others read where the person is shown. */
export function shownName(user: Pick<User, 'display_name' | 'username'> | undefined): string {
  return user?.display_name ?? user?.username ?? '';
}

/** Only the row is left. The sample people, too, have no address. */
export function hasDeletedAccount({ email, username }: User): boolean {
  return email === null && username === null;
}

type UserChanges = Partial<Omit<User, 'id' | 'last_seen_at' | 'created_at' | 'updated_at'>>;

export type Users = ReturnType<typeof createUsers>;

export function createUsers({ database }: DataFile) {
  const byId = database.prepare<[string], User>('SELECT * FROM users WHERE id = ?');
  const byEmail = database.prepare<[string], User>('SELECT * FROM users WHERE email = ?');
  const byUsername = database.prepare<[string], User>('SELECT * FROM users WHERE username = ?');
  const byGoogleSubject = database.prepare<[string], User>(
    'SELECT * FROM users WHERE google_subject = ?',
  );
  database.function('folded', { deterministic: true }, fold);
  const found = `
    FROM users
    WHERE username IS NOT NULL AND id <> @viewer
      AND (instr(folded(username), @name) OR instr(folded(display_name), @name))
      AND (
        is_hidden = 0 OR username = @username
        OR EXISTS (SELECT 1 FROM contacts WHERE owner_id = @viewer AND user_id = users.id)
      )`;
  const search = database.prepare<[object], User>(
    `SELECT * ${found}
     ORDER BY @name IN (folded(username), folded(display_name)) DESC,
       1 IN (instr(folded(username), @name), instr(folded(display_name), @name)) DESC,
       username
     LIMIT @limit OFFSET @offset`,
  );
  const countFound = database.prepare<[object], number>(`SELECT COUNT(*) ${found}`).pluck();

  const markSeen = database.prepare('UPDATE users SET last_seen_at = ? WHERE id = ?');

  function update(id: string, changes: UserChanges): void {
    const fields = { ...changes, updated_at: Date.now() };
    const assignments = Object.keys(fields).map((name) => `${name} = @${name}`);
    database
      .prepare(`UPDATE users SET ${assignments.join(', ')} WHERE id = @id`)
      .run({ ...fields, id });
  }

  return {
    byId: (id: string) => byId.get(id),
    byEmail: (email: string) => byEmail.get(email),
    byUsername: (username: string) => byUsername.get(username),
    byGoogleSubject: (subject: string) => byGoogleSubject.get(subject),
    update,
    markSeen: (id: string) => markSeen.run(Date.now(), id),

    add(fields: UserChanges, id: string = randomUUID()): User {
      const now = Date.now();
      database
        .prepare('INSERT INTO users (id, created_at, updated_at) VALUES (?, ?, ?)')
        .run(id, now, now);
      update(id, fields);
      return byId.get(id) as User;
    },

    /**
     * Who has exactly this name comes first, and then those whose name begins so. People who hide are
     * found only by their exact name, or by those who already have them.
     */
    search(viewer: string, query: string, limit: number, offset: number) {
      const username = query.replace(/^@/, '');
      const terms = { viewer, username, name: fold(username) };
      return {
        users: search.all({ ...terms, limit, offset }),
        total: countFound.get(terms) as number,
      };
    },
  };
}

/** A name as searches compare it: without accents, in lower case. */
function fold(name: unknown): string {
  return String(name ?? '')
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();
}
