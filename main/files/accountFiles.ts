import { mkdirSync, rmSync } from 'node:fs';
import { join, resolve, sep } from 'node:path';
import { cleanAccountId } from '../store/keyFile';

/** Folders of the user data in which an account's files lie, each with a sub-folder per account. */
export const DATA_FOLDERS = ['media_files', 'translated_audio', 'meeting_recordings'] as const;

/** Holds a minutes file only while its save dialog is open; no page reads from it. */
const MINUTES_FOLDER = 'actas_descargas';

export type AccountFolder = (typeof DATA_FOLDERS)[number] | typeof MINUTES_FOLDER;

const MAX_PICKED_PATHS = 500;

/** What a channel answers for a path that doesn't count. */
export const NOT_ALLOWED = { success: false, error: 'Path not allowed' } as const;

/**
 * Which files a page may name. Everything it hands over is text from outside: a path counts only
 * when it lies in a data folder or when the person picked it, and a name never leads out of its
 * folder.
 */
export interface AccountFiles {
  /** The account whose database is open. */
  currentAccount(): string | null;
  /** Called when a database opens or closes. What was picked under one account ends with it. */
  switchAccount(id: string | null): void;
  /** The open account's own folder of this kind, created when it is missing. */
  carpetaDeLaCuenta(folder: AccountFolder): string;
  /** The absolute path when it lies in a data folder of the open account. */
  esDeLosDatos(text: unknown): string | null;
  /** The same, or a path that the person picked since the account was opened. */
  esDeLosDatosOElegida(text: unknown): string | null;
  pick(path: string): void;
  /** A path directly inside the folder, made of names from outside; null when no name is left. */
  joinSafeName(folder: string, ...parts: string[]): string | null;
}

export function createAccountFiles(
  userData: string,
  /** Called when the open account's session ends, or another one takes its place. */
  onAccountLeft: () => void = () => {},
): AccountFiles {
  const pickedPaths = new Set<string>();
  let account: string | null = null;

  const ownFolder = (folder: AccountFolder) =>
    resolve(userData, folder, cleanAccountId(account ?? ''));

  /** What another account has here stays theirs, also while they are signed out. */
  function esDeLosDatos(text: unknown): string | null {
    const path = normalizarRuta(text);
    if (path === null || cleanAccountId(account ?? '') === '') return null;
    return DATA_FOLDERS.some((folder) => path.startsWith(ownFolder(folder) + sep)) ? path : null;
  }

  return {
    currentAccount: () => account,

    switchAccount(id) {
      // Each window that shows the account opens its database.
      if (id === account) return;
      const hasLeft = account !== null;
      account = id;
      pickedPaths.clear();
      if (hasLeft) onAccountLeft();
    },

    carpetaDeLaCuenta(folder) {
      const path = ownFolder(folder);
      mkdirSync(path, { recursive: true });
      return path;
    },

    esDeLosDatos,

    esDeLosDatosOElegida(text) {
      const ofTheData = esDeLosDatos(text);
      if (ofTheData !== null) return ofTheData;
      const path = normalizarRuta(text);
      return path !== null && pickedPaths.has(path) ? path : null;
    },

    pick(path) {
      const absolute = resolve(path);
      if (pickedPaths.has(absolute)) return;
      const [oldest] = pickedPaths;
      if (pickedPaths.size >= MAX_PICKED_PATHS && oldest !== undefined) pickedPaths.delete(oldest);
      pickedPaths.add(absolute);
    },

    joinSafeName,
  };
}

/** For the start: the process may have ended while a save dialog was open. */
export function emptyMinutesFolder(userData: string): void {
  try {
    rmSync(join(userData, MINUTES_FOLDER), { recursive: true, force: true });
  } catch (error) {
    // Another program may have a file open; the next start tries again.
    console.warn('⚠️  [Actas] Quedan copias de actas:', error);
  }
}

export function joinSafeName(folder: string, ...parts: string[]): string | null {
  const name = shorten(parts.map(cleanPart).join('_'));
  if (name === '' || name === '.' || name === '_') return null;
  const root = resolve(folder);
  const path = join(root, name);
  return path.startsWith(root + sep) ? path : null;
}

const MAX_NAME_LENGTH = 200;
const MAX_KEPT_EXTENSION_LENGTH = 12;

function cleanPart(part: string): string {
  return part.replace(/[^A-Za-z0-9.-]/g, '_').replace(/\.{2,}/g, '_');
}

/** File systems refuse long names; a short extension is kept, since the file's type hangs on it. */
function shorten(name: string): string {
  if (name.length <= MAX_NAME_LENGTH) return name;
  const dot = name.lastIndexOf('.');
  const extension = dot > 0 ? name.slice(dot) : '';
  const kept = extension.length <= MAX_KEPT_EXTENSION_LENGTH ? extension : '';
  return name.slice(0, MAX_NAME_LENGTH - kept.length) + kept;
}

function normalizarRuta(text: unknown): string | null {
  if (typeof text !== 'string' || text === '' || hasControlCharacter(text)) return null;
  return resolve(text.replace(/^file:\/\//, ''));
}

function hasControlCharacter(text: string): boolean {
  return [...text].some((character) => character < ' ' || character === '\u007f');
}
