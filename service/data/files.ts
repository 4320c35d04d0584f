/*
 * Stores files as blobs and, apart from them, who may read each one. add writes the file with its
 * first readers, and share lets in more later. read hands out the content by id alone, so
 * permission has to be asked with mayRead before.
 */
import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

export const FILE_TABLES = `
  CREATE TABLE IF NOT EXISTS files (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    type TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    content BLOB NOT NULL
  );
  -- A reader is a person or a whole group.
  CREATE TABLE IF NOT EXISTS file_readers (
    file_id TEXT NOT NULL,
    reader_id TEXT NOT NULL,
    PRIMARY KEY (file_id, reader_id)
  ) WITHOUT ROWID;
`;

export interface StoredFile {
  name: string;
  type: string;
  content: Buffer;
  created_at: number;
}

export type Files = ReturnType<typeof createFiles>;

export function createFiles({ database }: DataFile) {
  const add = database.prepare(
    'INSERT INTO files (id, name, type, created_at, content) VALUES (?, ?, ?, ?, ?)',
  );
  const read = database.prepare<[string], StoredFile>(
    'SELECT name, type, content, created_at FROM files WHERE id = ?',
  );
  // Sharing a file again with the same reader changes nothing.
  const share = database.prepare(
    'INSERT OR IGNORE INTO file_readers (file_id, reader_id) VALUES (?, ?)',
  );
  // Membership is looked up at each question: whoever joins a group can read its files at once,
  // and whoever leaves can't any more, unless they are a reader in person.
  const mayRead = database
    .prepare<{ file: string; user: string }, number>(
      `SELECT 1 FROM file_readers WHERE file_id = @file AND (reader_id = @user OR reader_id IN (
         SELECT group_id FROM group_members WHERE user_id = @user AND left_at IS NULL
       ))`,
    )
    .pluck();
  // Compares the reader as given, so a person's id doesn't find a file that was shared only with
  // their group.
  const find = database
    .prepare<[string, string], string>(
      `SELECT id FROM files JOIN file_readers ON file_id = id WHERE name = ? AND reader_id = ?`,
    )
    .pluck();
  return {
    find: (name: string, readerId: string) => find.get(name, readerId),
    add(file: { name: string; type: string; content: Uint8Array }, readers: string[]): string {
      const id = randomUUID();
      add.run(id, file.name, file.type, Date.now(), file.content);
      for (const reader of readers) share.run(id, reader);
      return id;
    },
    share: (fileId: string, readerId: string) => share.run(fileId, readerId),
    mayRead: (file: string, user: string) => mayRead.get({ file, user }) !== undefined,
    read: (id: string) => read.get(id),
  };
}
