import { randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFile } from './replaceFile';

/** The system's store for secrets. It may be missing. */
export interface KeyStore {
  isAvailable(): boolean;
  /** It is there, and the person has not opened it yet. */
  isLocked(): boolean;
  encrypt(text: string): Uint8Array;
  /** Fails for what this person on this computer did not encrypt. */
  decrypt(bytes: Uint8Array): string;
}

/** The first bytes of a key file tell how the key follows. */
const ENCRYPTED_PREFIX = 'TAVIO-K1-C';
const PLAIN_PREFIX = 'TAVIO-K1-P';

const NO_KEY_STORE =
  'La llave de la base está cifrada por el sistema y aquí no hay llavero disponible. ' +
  'Arranca con el llavero de escritorio activo: sin él no se puede abrir el historial.';
const CORRUPT_KEY = 'La llave de la base está corrupta';

/**
 * The key of the account's database, made at the first call. An existing key file is never written
 * again: with another key the database would stay shut for good.
 */
export function databaseKeyFor(userData: string, account: string, keyStore: KeyStore): string {
  const path = join(userData, `llave-${cleanAccountId(account) || 'compartida'}.bin`);
  if (existsSync(path)) return readDatabaseKey(readFileSync(path), keyStore);

  // A new key would lie in the clear for good, only because the store opens a moment later.
  if (keyStore.isLocked()) throw new Error(NO_KEY_STORE);
  const key = randomBytes(32).toString('hex');
  const content = keyFileContent(key, keyStore);
  replaceFile(path, (temporaryPath) => writeFileSync(temporaryPath, content, { mode: 0o600 }));
  return key;
}

export function readDatabaseKey(content: Buffer, keyStore: KeyStore): string {
  const prefix = content.toString('latin1', 0, PLAIN_PREFIX.length);
  const rest = content.subarray(PLAIN_PREFIX.length);
  if (prefix === PLAIN_PREFIX) return validKey(rest.toString());
  if (prefix === ENCRYPTED_PREFIX) {
    if (!keyStore.isAvailable()) throw new Error(NO_KEY_STORE);
    return validKey(keyStore.decrypt(rest));
  }
  return readKeyWithoutPrefix(content, keyStore);
}

/** Makes part of a file's name of it: the id comes from outside. */
export function cleanAccountId(account: string): string {
  return account.replace(/[^A-Za-z0-9_-]/g, '');
}

function keyFileContent(key: string, keyStore: KeyStore): Buffer {
  if (keyStore.isAvailable()) {
    return Buffer.concat([Buffer.from(ENCRYPTED_PREFIX), keyStore.encrypt(key)]);
  }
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
  try {
    const key = keyStore.isAvailable() ? keyStore.decrypt(content) : '';
    if (isValidKey(key)) return key;
  } catch {
    // Not encrypted by this system: the failure below says so.
  }
  throw new Error(
    'La llave de la base no se puede leer: no es ni texto en claro ni un cifrado de este sistema',
  );
}

function validKey(text: string): string {
  if (!isValidKey(text)) throw new Error(CORRUPT_KEY);
  return text;
}

function isValidKey(text: string): boolean {
  return /^[0-9a-f]{64}$/.test(text);
}
