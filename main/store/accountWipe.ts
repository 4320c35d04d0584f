import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { cleanAccountId } from './keyFile';
import { replaceFile } from './replaceFile';

/**
 * Removes the files of an account that signed out: they are not encrypted as its database is.
 * Answers which folders could not be removed, and why.
 */
export function wipeAccountFiles(
  userData: string,
  dataFolders: readonly string[],
  account: string,
): string[] {
  // An id that is no plain name could lead out of the data folders.
  const isPlainName = cleanAccountId(account) === account;
  const removed: string[] = [];
  const failures: string[] = [];
  if (isPlainName) noteWipe(userData, account, dataFolders);
  for (const folder of isPlainName ? dataFolders : []) {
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
  else if (isPlainName) forgetWipe(userData, account);
  return failures;
}

/** For the start: many files take their time, and the process may have ended before the last one. */
export function finishWipes(userData: string, dataFolders: readonly string[]): void {
  for (const name of existsSync(userData) ? readdirSync(userData) : []) {
    const account = NOTE_NAME.exec(name)?.[1];
    if (!account) continue;
    const noted = readFileSync(join(userData, name), 'utf8').split('\n');
    const folders = dataFolders.filter((folder) => noted.includes(folder));
    wipeAccountFiles(userData, folders, account);
  }
}

/** The account is back: what it keeps from now on stays. */
export function forgetWipe(userData: string, account: string): void {
  rmSync(notePath(userData, account), { force: true });
}

const NOTE_NAME = /^ficheros-([\w-]+)\.por-borrar$/;

function notePath(userData: string, account: string): string {
  return join(userData, `ficheros-${cleanAccountId(account)}.por-borrar`);
}

function noteWipe(userData: string, account: string, folders: readonly string[]): void {
  try {
    replaceFile(notePath(userData, account), (unfinished) =>
      writeFileSync(unfinished, folders.join('\n')),
    );
  } catch (error) {
    // The files go all the same, and on a full disk they make room.
    console.warn('⚠️  [Sesión] No se pudo anotar el borrado:', error);
  }
}
