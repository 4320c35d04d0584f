import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

export const PICTURE_TABLES = `
  CREATE TABLE IF NOT EXISTS pictures (
    id TEXT PRIMARY KEY,
    type TEXT NOT NULL,
    content BLOB NOT NULL
  );
`;

interface Picture {
  type: string;
  content: Buffer;
}

export type PictureStore = ReturnType<typeof createPictureStore>;

/** Pictures of people and groups. */
export function createPictureStore({ database }: DataFile) {
  const read = database.prepare<[string], Picture>(
    'SELECT type, content FROM pictures WHERE id = ?',
  );
  const add = database.prepare('INSERT INTO pictures (id, type, content) VALUES (?, ?, ?)');
  const remove = database.prepare('DELETE FROM pictures WHERE id = ?');
  return {
    read: (id: string) => read.get(id),
    add(type: string, content: Uint8Array): string {
      const id = randomUUID();
      add.run(id, type, content);
      return id;
    },
    remove: (id: string) => remove.run(id),
  };
}
