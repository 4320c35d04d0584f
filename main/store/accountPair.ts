import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import { canOpen, readWith } from './encryptedFile';
import { cleanAccountId, KeyLost, type KeyStore, keyPathFor, readDatabaseKey } from './keyFile';
import { copyReadableRows } from './readableRows';
import type { Connection } from './store';

/** In it a folder for each account, and in that one for each pair. */
export const ASIDE_FOLDER = 'bases_apartadas';

/** The name of a folder that isn't whole yet, or no longer, ends so. */
const ON_ITS_WAY_OUT = '.a-medias';
const ON_ITS_WAY_BACK = '.de-vuelta';
/** It opens, and what can be read of it is not in the account's present database yet. */
const DAMAGED = '.danada';
/** All of it that can be read is there: it must never take that one's place. */
const COPIED = '.copiada';

/**
 * An account's database and the key that opens it. A pair that no longer opens is put aside whole, since
 * the key ring that it needs may come back.
 */
export interface AccountPair {
  database: string;
  key: string;
}

export function pairIn(folder: string, account: string): AccountPair {
  return {
    database: join(folder, `messages-${cleanAccountId(account)}.db`),
    key: keyPathFor(folder, account),
  };
}

export function isPairThere({ database, key }: AccountPair): boolean {
  return existsSync(database) || existsSync(key);
}

export function putPairAside(userData: string, account: string, { isDamaged = false } = {}): void {
  const place = asidePlace(userData, account);
  const newest = Math.max(0, ...namesIn(place).map((name) => Number.parseInt(name, 10) || 0));
  const name = `${newest + 1}${isDamaged ? DAMAGED : ''}`;
  mkdirSync(join(place, name + ON_ITS_WAY_OUT), { recursive: true });
  finishMoves(userData, account);
  console.warn(`📦 [Base] No se deja abrir o leer: se aparta en ${ASIDE_FOLDER}`);
}

/** For as long as it fails, as with another key ring or a full disk, the next opening tries again. */
export function copyOutOfDamagedPairs(
  userData: string,
  account: string,
  keyStore: KeyStore,
  connection: Connection,
): void {
  const place = asidePlace(userData, account);
  for (const name of namesIn(place).filter((one) => one.endsWith(DAMAGED))) {
    const folder = join(place, name);
    const { database, key } = pairIn(folder, account);
    try {
      readWith(database, readDatabaseKey(readFileSync(key), keyStore), (damaged) =>
        copyReadableRows(damaged, connection),
      );
      renameSync(folder, folder.slice(0, -DAMAGED.length) + COPIED);
      console.log('📦 [Base] Lo que se podía leer de la dañada está en la nueva');
    } catch (error) {
      console.warn('⚠️  [Base] De la dañada no se ha podido pasar nada:', error);
    }
  }
}

/**
 * The newest that the key store of now opens takes the empty place of the account's own, if there is one.
 * Fails where only a shut key store could tell.
 */
export function takePairBack(userData: string, account: string, keyStore: KeyStore): void {
  const place = asidePlace(userData, account);
  const found = pairsAside(place)
    .sort((a, b) => b - a)
    .find((name) => canOpenPair(pairIn(join(place, String(name)), account), keyStore));
  if (found === undefined) return;
  renameSync(join(place, String(found)), join(place, `${found}${ON_ITS_WAY_BACK}`));
  finishMoves(userData, account);
  console.log('📦 [Base] Se vuelve a abrir una que estaba apartada');
}

/** Also for those that the end of the process cut short: half a pair is none. */
export function finishMoves(userData: string, account: string): void {
  const place = asidePlace(userData, account);
  for (const name of namesIn(place)) {
    const folder = join(place, name);
    if (name.endsWith(ON_ITS_WAY_OUT)) {
      moveFiles(account, userData, folder);
      renameSync(folder, folder.slice(0, -ON_ITS_WAY_OUT.length));
    } else if (name.endsWith(ON_ITS_WAY_BACK)) {
      moveFiles(account, folder, userData);
      try {
        rmdirSync(folder);
      } catch {
        // Somebody has put something of their own there.
      }
    }
  }
}

/** With what the engine keeps beside the database, without which the newest messages are gone. */
function moveFiles(account: string, from: string, to: string): void {
  for (const name of accountFileNames(from, account)) renameSync(join(from, name), join(to, name));
}

/** The pair, its unfinished replacements, the engine's log and journal. */
export function accountFileNames(folder: string, account: string): string[] {
  const { database, key } = pairIn('', account);
  return namesIn(folder).filter((name) =>
    [database, key].some((own) => name.startsWith(own) && /^([.-]|$)/.test(name.slice(own.length))),
  );
}

export function canOpenPair({ database, key }: AccountPair, keyStore: KeyStore): boolean {
  if (!existsSync(key)) return false;
  try {
    return canOpen(database, readDatabaseKey(readFileSync(key), keyStore));
  } catch (error) {
    if (error instanceof KeyLost) return false;
    throw error;
  }
}

function asidePlace(userData: string, account: string): string {
  return join(userData, ASIDE_FOLDER, cleanAccountId(account) || 'compartida');
}

function pairsAside(place: string): number[] {
  return namesIn(place).map(Number).filter(Number.isInteger);
}

function namesIn(folder: string): string[] {
  return existsSync(folder) ? readdirSync(folder) : [];
}
