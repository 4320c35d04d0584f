import { randomBytes, randomUUID } from 'node:crypto';
import { chmodSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';

const TABLES = `
  CREATE TABLE IF NOT EXISTS service (
    id TEXT NOT NULL,
    signing_key BLOB NOT NULL,
    last_change INTEGER NOT NULL
  );
`;

/** The one file that holds everything the service keeps. */
export interface DataFile {
  database: Database.Database;
  /** Tells this file from another one, so that a sync token is never taken for another's. */
  id: string;
  /** Signs the session tokens; made with the file. */
  signingKey: Buffer;
  /** Numbers every change, over all tables: whoever knows a number can ask for what came later. */
  nextChange(): number;
  lastChange(): number;
  /** For files of before the table had it. */
  addMissingColumn(table: string, column: string): void;
}

export function openDataFile(folder: string): DataFile {
  mkdirSync(folder, { recursive: true });
  const path = join(folder, 'service.db');
  const database = new Database(path);
  chmodSync(path, 0o600);
  database.pragma('journal_mode = WAL');
  database.pragma('synchronous = NORMAL');
  // What is deleted is to be gone, and not to lie in the file's free pages.
  database.pragma('secure_delete = ON');
  database.exec(TABLES);

  const readIdentity = database.prepare<[], { id: string; signing_key: Buffer }>(
    'SELECT id, signing_key FROM service',
  );
  if (!readIdentity.get()) {
    database
      .prepare('INSERT INTO service (id, signing_key, last_change) VALUES (?, ?, 0)')
      .run(randomUUID(), randomBytes(32));
  }
  const identity = readIdentity.get();
  if (!identity) throw new Error(`${path} holds no identity`);

  const raise = database
    .prepare<[], number>('UPDATE service SET last_change = last_change + 1 RETURNING last_change')
    .pluck();
  const read = database.prepare<[], number>('SELECT last_change FROM service').pluck();
  return {
    database,
    id: identity.id,
    signingKey: identity.signing_key,
    nextChange: () => raise.get() as number,
    lastChange: () => read.get() as number,
    addMissingColumn(table, column) {
      const columns = database.pragma(`table_info(${table})`) as { name: string }[];
      if (columns.some(({ name }) => column.startsWith(`${name} `))) return;
      database.exec(`ALTER TABLE ${table} ADD COLUMN ${column}`);
    },
  };
}
