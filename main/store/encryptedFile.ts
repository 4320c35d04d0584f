import {
  closeSync,
  copyFileSync,
  existsSync,
  openSync,
  readSync,
  renameSync,
  rmSync,
  statSync,
} from 'node:fs';
import Database from 'better-sqlite3-multiple-ciphers';
import { replaceFile, unfinishedPath } from './replaceFile';
import type { Connection } from './store';

/** Whether there is something that only its key opens. */
export function isEncrypted(path: string): boolean {
  if (wasEncryptionCutShort(path) || isPlainDatabase(path)) return false;
  return existsSync(path) && statSync(path).size > 0;
}

/** Changes nothing. */
export function canOpen(path: string, key: string): boolean {
  if (!isEncrypted(path)) return false;
  return readWith(path, key, isReadable);
}

/** Whatever the file holds, it stays as it is. */
export function readWith<Result>(
  path: string,
  key: string,
  read: (connection: Connection) => Result,
): Result {
  const connection = new Database(path);
  try {
    connection.pragma(`key = '${key}'`);
    return read(connection);
  } finally {
    connection.close();
  }
}

/** Whether the engine found something else than its own pages, encrypted with this key. */
export function isDamage(error: unknown): boolean {
  return error instanceof Database.SqliteError && /^SQLITE_(NOTADB|CORRUPT)/.test(error.code);
}

/**
 * Opens the database with its key. One that an earlier version left unencrypted is encrypted first,
 * in its place; a plain copy lies beside it until the encrypted file has been read.
 */
export function openEncryptedDatabase(path: string, key: string): Connection {
  if (wasEncryptionCutShort(path)) putCopyBack(path);
  const wasPlain = isPlainDatabase(path);
  if (wasPlain) encryptInPlace(path, key);

  const connection = new Database(path);
  try {
    connection.pragma(`key = '${key}'`);
    if (!isReadable(connection)) {
      throw new UnreadableDatabase(
        wasPlain ? 'La base cifrada no se deja leer: se devuelve la de antes' : NOT_READABLE,
      );
    }
    removeCopies(path);
  } catch (error) {
    connection.close();
    // Any other failure, such as a folder without write access, says nothing about the file.
    if (wasPlain || error instanceof UnreadableDatabase) putCopyBack(path);
    throw error;
  }
  if (wasPlain) console.log('🔐 [Base] Cifrada');
  return connection;
}

const NOT_READABLE = 'La base no abre ni con llave ni sin ella';

export class UnreadableDatabase extends Error {}

function encryptInPlace(path: string, key: string): void {
  gatherInOneFile(path);
  // Until this copy is whole the database is, too: a failure here leaves both as they are.
  replaceFile(copyPath(path), (temporaryPath) => copyFileSync(path, temporaryPath));
  console.log('🔐 [Base] Cifrando la base que había. Puede tardar en las grandes');
  try {
    const connection = new Database(path);
    try {
      connection.pragma(`rekey = '${key}'`);
    } finally {
      connection.close();
    }
  } catch (error) {
    putCopyBack(path);
    throw error;
  }
}

/** What still lies in the write-ahead log moves into the main file. */
function gatherInOneFile(path: string): void {
  const connection = new Database(path);
  try {
    if (!isReadable(connection)) throw new UnreadableDatabase(NOT_READABLE);
    const mode = connection.pragma('journal_mode = DELETE', { simple: true });
    if (mode !== 'delete') throw new Error(`The database stays in journal mode ${mode}`);
  } catch (error) {
    connection.close();
    if (error instanceof UnreadableDatabase) putCopyBack(path);
    throw error;
  }
  connection.close();
}

function isReadable(connection: Connection): boolean {
  try {
    connection.prepare('SELECT COUNT(*) FROM sqlite_master').get();
    return true;
  } catch (error) {
    if (isDamage(error)) return false;
    throw error;
  }
}

/**
 * Told from the first bytes. Opening an encrypted database without its key, only to see, would let
 * the engine move pages of the write-ahead log that it cannot read.
 */
function isPlainDatabase(path: string): boolean {
  const start = Buffer.alloc(PLAIN_START.length);
  if (!existsSync(path)) return false;
  const file = openSync(path, 'r');
  try {
    readSync(file, start);
  } finally {
    closeSync(file);
  }
  return start.equals(PLAIN_START);
}

const PLAIN_START = Buffer.from('SQLite format 3\0');

/**
 * The engine's journal beside a copy: the process ended while pages were being encrypted. An empty
 * or missing file beside a copy was about to be replaced by it.
 */
function wasEncryptionCutShort(path: string): boolean {
  if (!existsSync(copyPath(path))) return false;
  return !existsSync(path) || statSync(path).size === 0 || existsSync(`${path}-journal`);
}

/**
 * The copy stays, so that the next opening begins with an unencrypted file again. The process may end
 * at any point of this: the old file's log is gone before the new file comes, and its journal stays
 * until then, so that the next start does this again.
 */
function putCopyBack(path: string): void {
  const copy = copyPath(path);
  if (!existsSync(copy)) return;
  rmSync(`${path}-wal`, { force: true });
  rmSync(`${path}-shm`, { force: true });
  try {
    replaceFile(path, (temporaryPath) => copyFileSync(copy, temporaryPath));
  } catch {
    // No room for a second one.
    renameSync(copy, path);
  }
  rmSync(`${path}-journal`, { force: true });
}

/** They hold the whole history in the clear. */
function removeCopies(path: string): void {
  for (const copy of [copyPath(path), unfinishedPath(copyPath(path)), unfinishedPath(path)]) {
    rmSync(copy, { force: true });
  }
}

function copyPath(path: string): string {
  return `${path}.antes-de-cifrar`;
}
