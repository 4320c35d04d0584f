import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { Connection } from './store';

/**
 * No microphone is on while a database opens: what a recording of an ended process holds up to then
 * is a playable file.
 */
export function reconciliarGrabacionesAMedias(connection: Connection): void {
  try {
    const { changes } = connection
      .prepare(`
        UPDATE meeting_recordings SET state = 'guardada', updated_at = ?
        WHERE state IN ('grabando', 'pausada')
      `)
      .run(Date.now());
    if (changes > 0) {
      console.log(`📦 [DatabaseManager] Grabaciones de una sesión muerta recuperadas: ${changes}`);
    }
  } catch (error) {
    console.error('❌ [DatabaseManager] Error reconciliando grabaciones a medias:', error);
  }
}

/** So much the pages write of each second. */
const BYTES_PER_SECOND = 4000;

/**
 * Sound whose row went with another database. The person finds it in their list again, without its name;
 * who deletes a recording deletes its sound first.
 */
export function recuperarGrabacionesSinFila(connection: Connection, folder: string): void {
  try {
    const insert = connection.prepare(`
      INSERT OR IGNORE INTO meeting_recordings
        (id, file_path, name, duration_seconds, bytes, state, with_acta, created_at, updated_at)
      VALUES (@id, @path, '', @seconds, @bytes, 'guardada', 0, @id, @id)
    `);
    for (const name of existsSync(folder) ? readdirSync(folder) : []) {
      const id = Number(/^reunion_(\d+)\.webm$/.exec(name)?.[1]);
      const path = join(folder, name);
      const bytes = id ? statSync(path).size : 0;
      const seconds = Math.ceil(bytes / BYTES_PER_SECOND);
      if (bytes > 0) insert.run({ id, path, bytes, seconds });
    }
  } catch (error) {
    console.error('❌ [DatabaseManager] Error recuperando grabaciones:', error);
  }
}
