import { randomUUID } from 'node:crypto';
import type { DataFile } from './dataFile';

export const VOICE_FINGERPRINT_TABLES = `
  CREATE TABLE IF NOT EXISTS voice_fingerprints (
    id TEXT PRIMARY KEY,
    owner_id TEXT NOT NULL,
    name TEXT NOT NULL,
    duration_seconds REAL NOT NULL,
    embedding TEXT NOT NULL,
    is_default INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS voice_fingerprints_of ON voice_fingerprints (owner_id, created_at);
`;

export interface VoiceFingerprint {
  id: string;
  owner_id: string;
  name: string;
  duration_seconds: number;
  /** What tells the voice from others, as JSON. */
  embedding: string;
  is_default: number;
  created_at: number;
}

export type VoiceFingerprints = ReturnType<typeof createVoiceFingerprints>;

export function createVoiceFingerprints({ database }: DataFile) {
  const of = database.prepare<[string], VoiceFingerprint>(
    'SELECT * FROM voice_fingerprints WHERE owner_id = ? ORDER BY created_at, rowid',
  );
  const add = database.prepare(
    `INSERT INTO voice_fingerprints (id, owner_id, name, duration_seconds, embedding, created_at)
     VALUES (@id, @owner_id, @name, @duration_seconds, @embedding, @created_at)`,
  );
  const remove = database.prepare('DELETE FROM voice_fingerprints WHERE id = ? AND owner_id = ?');
  const setDefault = database.prepare(
    'UPDATE voice_fingerprints SET is_default = (id = ?) WHERE owner_id = ?',
  );
  const forget = database.prepare('DELETE FROM voice_fingerprints WHERE owner_id = ?');

  /** As long as a person has any, one of them is the default. */
  function ensureDefault(ownerId: string): void {
    const all = of.all(ownerId);
    if (all[0] && !all.some(({ is_default }) => is_default)) setDefault.run(all[0].id, ownerId);
  }

  return {
    /** Oldest first. */
    of: (ownerId: string) => of.all(ownerId),

    add(fingerprint: Omit<VoiceFingerprint, 'id' | 'is_default' | 'created_at'>): string {
      const id = randomUUID();
      add.run({ ...fingerprint, id, created_at: Date.now() });
      ensureDefault(fingerprint.owner_id);
      return id;
    },

    remove(id: string, ownerId: string): boolean {
      const isRemoved = remove.run(id, ownerId).changes > 0;
      ensureDefault(ownerId);
      return isRemoved;
    },

    setDefault: (id: string, ownerId: string) => setDefault.run(id, ownerId),
    forget: (ownerId: string) => forget.run(ownerId),
  };
}
