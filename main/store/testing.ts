import { chownSync, copyFileSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import type { MessageRow } from '../../bridge';
import type { KeyStore } from './keyFile';
import { migrations } from './migrations';
import { createVersionTable, migrate } from './schemaVersion';
import type { Connection } from './store';

/** A file as an earlier version of the application left it, still open. Without a key it is plain. */
export function createOldDatabase(path: string, version: number, key?: string): Connection {
  const connection = new Database(path);
  if (key) connection.pragma(`key = '${key}'`);
  connection.pragma('foreign_keys = ON');
  connection.pragma('journal_mode = WAL');
  createVersionTable(connection);
  migrate(connection, migrations.slice(0, version));
  return connection;
}

/** Puts the file into its place together with its log, as when the process was killed. */
export function leaveAsKilled(connection: Connection, path: string): void {
  copyFileSync(connection.name, path);
  copyFileSync(`${connection.name}-wal`, `${path}-wal`);
  connection.close();
  rmSync(connection.name);
}

/** A desktop without one. */
export const noKeyStore: KeyStore = {
  isAvailable: () => false,
  isLocked: () => false,
  isMissing: () => true,
  encrypt: () => new Uint8Array(),
  decrypt: () => '',
};

export function messageRow(id: string, fields: Partial<MessageRow> = {}): MessageRow {
  return {
    id,
    conversation_id: 'ana_bea',
    sender_id: 'bea',
    receiver_id: 'ana',
    text: `Texto de ${id}`,
    sent_at: 1000,
    ...fields,
  };
}

/**
 * The root user, who runs the tests in some places, may write everywhere. So the folder is given to
 * another for as long as the work lasts.
 */
export async function asOrdinaryUser(folder: string, work: () => Promise<void>): Promise<void> {
  const isRoot = process.geteuid?.() === 0;
  const nobody = 65_534;
  if (isRoot) {
    const names = readdirSync(folder, { recursive: true, encoding: 'utf8' });
    for (const name of ['', ...names]) chownSync(join(folder, name), nobody, nobody);
    process.seteuid?.(nobody);
  }
  try {
    await work();
  } finally {
    if (isRoot) process.seteuid?.(0);
  }
}

/**
 * Stores a long history in one go: a message every second, in turn in each of the conversations
 * "ana_0", "ana_1" and so on, half of them written by Ana.
 */
export function addHistory(
  connection: Connection,
  { messages, conversations }: { messages: number; conversations: number },
): void {
  const values = {
    // The engine takes plain numbers for fractions.
    messages: BigInt(messages),
    conversations: BigInt(conversations),
    words: 'Nos vemos mañana a las ocho en la estación. '.repeat(4),
  };
  // Built once over all rows, the indexes take a fraction of the time.
  const indexes = connection
    .prepare<[], { name: string; sql: string }>(
      "SELECT name, sql FROM sqlite_master WHERE tbl_name = 'messages' AND type = 'index' AND sql <> ''",
    )
    .all();

  connection.transaction(() => {
    for (const { name } of indexes) connection.exec(`DROP INDEX ${name}`);
    connection.prepare(ADD_CONVERSATIONS).run(values);
    connection.prepare(ADD_MESSAGES).run(values);
    for (const { sql } of indexes) connection.exec(sql);
  })();
}

const ADD_CONVERSATIONS = `
  WITH RECURSIVE numbers (n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers LIMIT @conversations)
  INSERT INTO conversations (id, user_id, username, last_message_time)
  SELECT 'ana_' || n, n, 'persona' || n, n FROM numbers
`;

const ADD_MESSAGES = `
  WITH RECURSIVE numbers (n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM numbers LIMIT @messages)
  INSERT INTO messages (id, conversation_id, sender_id, receiver_id, text, sent_at, is_local)
  SELECT
    printf('%08x-5eed-4000-8000-000000000000', n),
    'ana_' || (n % @conversations), 'ana', n % @conversations,
    printf('Mensaje %d. %s', n, substr(@words, 1, n % 150)),
    1700000000000 + n * 1000, n % 2
  FROM numbers
`;
