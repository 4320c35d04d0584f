import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import type { KeyStore } from '../desktopShell';
import { createListeners } from '../listeners';

export const MASTER_KEY_BYTES = 32;

/** As long as a person may take to open the keyring before the question counts as left unanswered. */
const LONGEST_QUESTION_MS = 60_000;
/** A keyring that is silent for so long is one that can't be read now. */
const LONGEST_LOOK_MS = 5_000;

/** After a login the program that keeps secrets can start later than Tavio. */
const COMES_WITHIN_MS = 10_000;

/** Null where nobody keeps secrets, "off" where the person wants it so, "locked" where they have not opened them. */
export type MasterKey = Buffer | 'locked' | 'off' | null;

export function createKeyStore(
  readMasterKey: (options: { mayAsk: boolean }) => Promise<MasterKey>,
  { longestQuestionMs = LONGEST_QUESTION_MS, longestLookMs = LONGEST_LOOK_MS } = {},
): KeyStore {
  const startedAtMs = performance.now();
  let masterKey: MasterKey = null;
  const listeners = createListeners<{ opened: () => void }>();
  const running = new Map<boolean, Promise<void>>();

  function key(): Buffer {
    if (!Buffer.isBuffer(masterKey)) throw new Error('The key store is not available');
    return masterKey;
  }

  const isAvailable = () => Buffer.isBuffer(masterKey);

  /** An answer that comes after everybody has stopped waiting counts all the same. */
  async function read(mayAsk: boolean): Promise<void> {
    const found = await readMasterKey({ mayAsk }).catch((error) => {
      console.warn(`The key store could not be read: ${error.message}`);
      return 'locked' as const;
    });
    if (isAvailable()) return;
    const wasLocked = masterKey === 'locked';
    masterKey = found;
    if (wasLocked && isAvailable()) listeners.fire('opened');
  }

  return {
    async open({ mayAsk }) {
      if (isAvailable()) return true;
      let attempt = running.get(mayAsk);
      if (!attempt) {
        const limitMs = mayAsk ? longestQuestionMs : longestLookMs;
        let hasAnswer = false;
        const answer = read(mayAsk).then(() => {
          hasAnswer = true;
        });
        const silence = wait(limitMs, undefined, { ref: false }).then(() => {
          if (!hasAnswer && !isAvailable()) masterKey = 'locked';
        });
        attempt = Promise.race([answer, silence]).finally(() => running.delete(mayAsk));
        running.set(mayAsk, attempt);
      }
      await attempt;
      return isAvailable();
    },
    isAvailable,
    isLocked: () => masterKey === 'locked',
    isMissing: () =>
      masterKey === 'off' ||
      (masterKey === null && performance.now() - startedAtMs > COMES_WITHIN_MS),
    onOpened: (listener) => listeners.on('opened', listener),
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
