import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFile } from './replaceFile';

/** The system's store for secrets. It may be missing. */
export interface KeyStore {
  isAvailable(): boolean;
  /** It is there, and the person has not opened it yet. */
  isLocked(): boolean;
  /** There is none, and none will come by itself. */
  isMissing(): boolean;
  encrypt(text: string): Uint8Array;
  /** Fails for what this person on this computer did not encrypt. */
  decrypt(bytes: Uint8Array): string;
}

/** The first bytes of a key file tell how the key follows. */
const ENCRYPTED_PREFIX = 'TAVIO-K1-C';
const PLAIN_PREFIX = 'TAVIO-K1-P';
/** Plain, too, and encrypted once the key store opens. */
const OPEN_FOR_NOW_PREFIX = 'TAVIO-K1-A';

const NO_KEY_STORE =
  'La llave de la base está cifrada por el sistema y aquí no hay llavero disponible. ' +
  'Arranca con el llavero de escritorio activo: sin él no se puede abrir el historial.';
const CORRUPT_KEY = 'La llave de la base está corrupta';

/** The key can't be read now, and may be some other time. */
export class KeyStoreShut extends Error {
  constructor(
    message: string,
    readonly isMissing = false,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}

/** No key that can be read opens the database. */
export class KeyLost extends Error {}

/** What hangs on the key, and whether it may lie open for as long as the key store is locked. */
export interface KeyUse {
  isNeeded: boolean;
  mayLieOpen: boolean;
}

/** The key of the account's database, made at the first call. One that is needed is never made anew. */
export function databaseKeyFor(
  userData: string,
  account: string,
  keyStore: KeyStore,
  use: KeyUse = { isNeeded: false, mayLieOpen: false },
): string {
  const path = keyPathFor(userData, account);
  const content = existsSync(path) ? readFileSync(path) : null;
  if (content) sealKey(path, keyStore);
  try {
    if (content) return readDatabaseKey(content, keyStore);
  } catch (error) {
    if (!(error instanceof KeyLost) || use.isNeeded) throw error;
  }
  if (use.isNeeded) throw new KeyLost('La llave de la base se ha perdido');
  if (keyStore.isLocked() && !use.mayLieOpen) throw new KeyStoreShut(NO_KEY_STORE);
  const key = randomBytes(32).toString('hex');
  writeKeyFile(path, keyFileContent(key, keyStore));
  return key;
}

/** Encrypts a key that lay open only until the key store would be. */
export function sealKey(path: string, keyStore: KeyStore): void {
  if (!keyStore.isAvailable()) return;
  try {
    const content = readFileSync(path);
    if (!content.toString('latin1').startsWith(OPEN_FOR_NOW_PREFIX)) return;
    writeKeyFile(path, keyFileContent(readDatabaseKey(content, keyStore), keyStore));
    console.log('🔐 [Base] El llavero se ha abierto: la llave queda cifrada');
  } catch (error) {
    console.warn('⚠️  [Base] La llave se queda como estaba:', error);
  }
}

export function readDatabaseKey(content: Buffer, keyStore: KeyStore): string {
  const prefix = content.toString('latin1', 0, PLAIN_PREFIX.length);
  const rest = content.subarray(PLAIN_PREFIX.length);
  if (prefix === PLAIN_PREFIX || prefix === OPEN_FOR_NOW_PREFIX) return validKey(rest.toString());
  if (prefix === ENCRYPTED_PREFIX) {
    if (!keyStore.isAvailable()) throw new KeyStoreShut(NO_KEY_STORE, keyStore.isMissing());
    return validKey(decrypt(rest, keyStore));
  }
  return readKeyWithoutPrefix(content, keyStore);
}

export function keyPathFor(userData: string, account: string): string {
  return join(userData, `llave-${cleanAccountId(account) || 'compartida'}.bin`);
}

/** Makes part of a file's name of it: the id comes from outside. */
export function cleanAccountId(account: string): string {
  return account.replace(/[^A-Za-z0-9_-]/g, '');
}

function writeKeyFile(path: string, content: Buffer): void {
  replaceFile(path, (temporaryPath) => writeFileSync(temporaryPath, content, { mode: 0o600 }));
}

function keyFileContent(key: string, keyStore: KeyStore): Buffer {
  if (keyStore.isAvailable()) {
    return Buffer.concat([Buffer.from(ENCRYPTED_PREFIX), keyStore.encrypt(key)]);
  }
  if (keyStore.isLocked()) return Buffer.from(OPEN_FOR_NOW_PREFIX + key);
  console.warn(
    '⚠️  [Base] El sistema no ofrece llavero: la llave se guarda sin cifrar junto a la base. ' +
      'Protege contra llevarse sólo el fichero de la base, no contra leer la carpeta entera.',
  );
  return Buffer.from(PLAIN_PREFIX + key);
}

/** As the first versions wrote it: the key alone, plain or encrypted. */
function readKeyWithoutPrefix(content: Buffer, keyStore: KeyStore): string {
  const text = content.toString();
  if (isValidKey(text)) return text;
  if (content.length > 0 && !keyStore.isAvailable()) {
    throw new KeyStoreShut(NO_KEY_STORE, keyStore.isMissing());
  }
  try {
    return validKey(keyStore.decrypt(content));
  } catch (cause) {
    const reason = 'no es ni texto en claro ni un cifrado de este sistema';
    throw new KeyLost(`La llave de la base no se puede leer: ${reason}`, { cause });
  }
}

function decrypt(bytes: Buffer, keyStore: KeyStore): string {
  try {
    return keyStore.decrypt(bytes);
  } catch (cause) {
    throw new KeyLost('La llave de la base es de otro llavero', { cause });
  }
}

function validKey(text: string): string {
  if (!isValidKey(text)) throw new KeyLost(CORRUPT_KEY);
  return text;
}

function isValidKey(text: string): boolean {
  return /^[0-9a-f]{64}$/.test(text);
}
