import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { MessageRow } from '../../bridge';
import type { Store } from './store';

/** Columns that name a file of this computer. The data folders are not encrypted as the rows are. */
export type FilePaths = Pick<
  MessageRow,
  'file_local_path' | 'thumbnail_local_path' | 'translated_audio_path'
>;

/** Removes the files of messages that are gone, unless another message names them too. */
export function borrarLosFicherosHuerfanos(store: Store, gone: FilePaths[]): void {
  const names = new Set(gone.flatMap(namesOf));
  // What a message names came from outside; only the data folders are ours to clean.
  const files = new Set([...names].map(store.esDeLosDatos).filter((path) => path !== null));
  if (files.size === 0) return;

  for (const name of stillNamed(store, [...names, ...files, ...[...files].map(asAddress)])) {
    const path = store.esDeLosDatos(name);
    if (path !== null) files.delete(path);
  }
  for (const path of files) {
    try {
      rmSync(path, { force: true });
    } catch (error) {
      console.warn('🗑️  [DatabaseManager] No se pudo borrar el fichero:', error);
    }
  }
}

/** For files whose messages are stored nowhere here, unless one that was passed on names them. */
export function deleteFilesWithIds(store: Store, folder: string, ids: readonly string[]): void {
  const starts = ids.filter((id) => /^[\w-]+$/.test(id)).map((id) => `${id}_`);
  const names = existsSync(folder) ? readdirSync(folder) : [];
  const found = names.filter((name) => starts.some((start) => name.startsWith(start)));
  borrarLosFicherosHuerfanos(
    store,
    found.map((name) => ({
      file_local_path: join(folder, name),
      thumbnail_local_path: null,
      translated_audio_path: null,
    })),
  );
}

/** One statement for all names, each of which the indexes on the three columns find. */
function stillNamed(store: Store, names: string[]): string[] {
  return store
    .statement<FilePaths>(`
      WITH names AS MATERIALIZED (SELECT value FROM json_each(?))
      SELECT file_local_path, thumbnail_local_path, translated_audio_path FROM messages
      WHERE file_local_path IN names
        OR thumbnail_local_path IN names
        OR translated_audio_path IN names
    `)
    .all(JSON.stringify(names))
    .flatMap(namesOf);
}

function namesOf(paths: FilePaths): string[] {
  return [paths.file_local_path, paths.thumbnail_local_path, paths.translated_audio_path].filter(
    (path): path is string => Boolean(path),
  );
}

function asAddress(path: string): string {
  return `file://${path}`;
}
