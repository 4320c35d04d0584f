import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { ASIDE_FOLDER, accountFileNames } from './accountPair';
import { cleanAccountId } from './keyFile';
import { replaceFile } from './replaceFile';

const DATABASE = 'base';
/** The account's database with its key, and those that were put aside. */
export const DATABASE_PARTS = [DATABASE, ASIDE_FOLDER] as const;

/**
 * Removes parts of what lies here of an account: its folders of files, which are not encrypted as its
 * database is, and for an account that is gone that database, too. Answers which parts could not be
 * removed, and why.
 */
export function wipeAccountFiles(
  userData: string,
  parts: readonly string[],
  account: string,
): string[] {
  // An id that is no plain name could lead out of the data folders.
  const isPlainName = cleanAccountId(account) === account;
  const removed: string[] = [];
  const failures: string[] = [];
  noteWipe(userData, parts, account);
  for (const part of isPlainName ? parts : []) {
    const names = part === DATABASE ? accountFileNames(userData, account) : [join(part, account)];
    const paths = names.map((name) => join(userData, name)).filter(existsSync);
    if (paths.length === 0) continue;
    try {
      for (const path of paths) rmSync(path, { recursive: true });
      removed.push(part);
    } catch (error) {
      failures.push(`${part}: ${error}`);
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
    const parts = [...dataFolders, ...DATABASE_PARTS].filter((part) => noted.includes(part));
    wipeAccountFiles(userData, parts, account);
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

/** The next start removes these parts, unless the person comes back before. */
export function noteWipe(userData: string, parts: readonly string[], account: string): void {
  if (cleanAccountId(account) !== account) return;
  try {
    replaceFile(notePath(userData, account), (unfinished) =>
      writeFileSync(unfinished, parts.join('\n')),
    );
  } catch (error) {
    // The files go all the same, and on a full disk they make room.
    console.warn('⚠️  [Sesión] No se pudo anotar el borrado:', error);
  }
}
