import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { cleanAccountId } from './keyFile';

/**
 * Removes the files of an account that signed out: they are not encrypted as its database is.
 * Answers which folders could not be removed, and why.
 */
export function wipeAccountFiles(
  userData: string,
  dataFolders: readonly string[],
  account: string,
): string[] {
  const removed: string[] = [];
  const failures: string[] = [];
  // An id that is no plain name could lead out of the data folders.
  const folders = cleanAccountId(account) === account ? dataFolders : [];
  for (const folder of folders) {
    const path = join(userData, folder, account);
    if (!existsSync(path)) continue;
    try {
      rmSync(path, { recursive: true });
      removed.push(folder);
    } catch (error) {
      failures.push(`${folder}: ${error}`);
    }
  }
  console.log('🧹 [Sesión] Ficheros borrados:', removed.join(', ') || 'ninguno');
  if (failures.length > 0) console.warn('⚠️  [Sesión] No se pudieron borrar:', failures);
  return failures;
}
