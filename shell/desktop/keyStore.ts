import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { KeyStore } from '../desktopShell';

export const MASTER_KEY_BYTES = 32;

/** As long as a person may take to unlock the desktop's keyring before Tavio starts without it. */
const LONGEST_OPENING_MS = 60_000;

export interface OpenableKeyStore extends KeyStore {
  /**
   * Reads the master key, once. Until this resolves the store is not available, so nothing may ask it
   * before. Never fails; a key that comes only after it has resolved still makes the store available.
   */
  open(): Promise<void>;
}

/** `readMasterKey` answers null where the desktop keeps no secrets or doesn't hand them out. */
export function createKeyStore(
  readMasterKey: () => Promise<Buffer | null>,
  longestOpeningMs = LONGEST_OPENING_MS,
): OpenableKeyStore {
  let masterKey: Buffer | null = null;
  let opening: Promise<void> | undefined;

  function key(): Buffer {
    if (!masterKey) throw new Error('The key store is not available');
    return masterKey;
  }

  return {
    open() {
      opening ??= Promise.race([
        readMasterKey().then(
          (found) => {
            masterKey = found;
          },
          (error) => console.warn(`The key store could not be read: ${error.message}`),
        ),
        wait(longestOpeningMs, undefined, { ref: false }),
      ]);
      return opening;
    },
    isAvailable: () => masterKey !== null,
    encrypt: (text) => seal(key(), text),
    decrypt: (bytes) => unseal(key(), bytes),
  };
}

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** The nonce, the tag that proves the bytes unchanged, and the encrypted text. */
function seal(key: Buffer, text: string): Uint8Array {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(CIPHER, key, nonce);
  const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]);
}

function unseal(key: Buffer, bytes: Uint8Array): string {
  const textAt = NONCE_BYTES + TAG_BYTES;
  const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), {
    authTagLength: TAG_BYTES,
  });
  decipher.setAuthTag(bytes.subarray(NONCE_BYTES, textAt));
  return Buffer.concat([decipher.update(bytes.subarray(textAt)), decipher.final()]).toString();
}
