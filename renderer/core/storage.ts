import { AUTH_TOKEN_KEY } from './constants';
import { logger } from './log';
import { clearAuthToken, getAuthToken, setAuthToken } from './session/tokenSlot';

export const LANGUAGE_KEY = '@user_language';
const AUTO_TRANSLATE_KEY = '@auto_translate';
const LEGACY_AUTO_TRANSLATE_KEY = 'autoTranslate';

/** What belongs to the signed-in person and goes with the session. */
const STORAGE_KEYS = [
  AUTH_TOKEN_KEY,
  '@user_id',
  LANGUAGE_KEY,
  AUTO_TRANSLATE_KEY,
  '@auto_download_settings',
] as const;

/**
 * The page's settings, shared by all windows. The session token has a key here too, but only ever
 * lies in memory. A storage that can't be read or written breaks nobody: it is as if it were empty.
 */
export const storage = {
  getItem(key: string): string | null {
    try {
      return read(key);
    } catch {
      return null;
    }
  },

  setItem(key: string, value: string): void {
    attempt('Error saving to storage:', () => write(key, value));
  },

  removeItem(key: string): void {
    attempt('Error removing from storage:', () => remove(key));
  },

  /** Leaves the session token. */
  clear(): void {
    attempt('Error clearing storage:', () => localStorage.clear());
  },

  setObject(key: string, value: unknown): void {
    attempt('Error saving object to storage:', () => write(key, JSON.stringify(value)));
  },

  getObject<Value>(key: string): Value | null {
    try {
      return JSON.parse(read(key) ?? 'null');
    } catch {
      return null;
    }
  },
};

export function getUserLanguage(): string | null {
  try {
    return read(LANGUAGE_KEY);
  } catch (error) {
    logger.messaging.error('[Storage] Error getting user language:', error);
    return null;
  }
}

export function getAutoTranslate(): boolean {
  try {
    const legacy = read(LEGACY_AUTO_TRANSLATE_KEY);
    if (read(AUTO_TRANSLATE_KEY) === null && legacy !== null) {
      write(AUTO_TRANSLATE_KEY, legacy);
      remove(LEGACY_AUTO_TRANSLATE_KEY);
    }
    return read(AUTO_TRANSLATE_KEY) === 'true';
  } catch (error) {
    logger.messaging.error('[Storage] Error getting auto-translate:', error);
    return false;
  }
}

/** Throws when it can't be stored: the person must not believe that the choice was kept. */
export function setAutoTranslate(on: boolean): void {
  try {
    write(AUTO_TRANSLATE_KEY, String(on));
    logger.messaging.log(`[Storage] Auto-translate ${on ? 'enabled' : 'disabled'}`);
  } catch (error) {
    logger.messaging.error('[Storage] Error setting auto-translate:', error);
    throw error;
  }
}

/** The next who signs in begins without it, and finds their own again. */
export function keepAutoTranslate(accountId: string): void {
  const choice = storage.getItem(AUTO_TRANSLATE_KEY);
  if (choice !== null) storage.setItem(`${AUTO_TRANSLATE_KEY}.${accountId}`, choice);
}

export function takeUpAutoTranslate(accountId: string): void {
  const kept = storage.getItem(`${AUTO_TRANSLATE_KEY}.${accountId}`);
  if (kept === null || storage.getItem(AUTO_TRANSLATE_KEY) !== null) return;
  storage.setItem(AUTO_TRANSLATE_KEY, kept);
}

/** Throws when something of the person stays behind. */
export function clearUserData(): void {
  try {
    for (const key of STORAGE_KEYS) remove(key);
    logger.messaging.log('[Storage] Datos de usuario borrados');
  } catch (error) {
    logger.messaging.error('[Storage] Error borrando los datos de usuario:', error);
    throw error;
  }
}

function read(key: string): string | null {
  return key === AUTH_TOKEN_KEY ? getAuthToken() : localStorage.getItem(key);
}

function write(key: string, value: string): void {
  if (key === AUTH_TOKEN_KEY) setAuthToken(value);
  else localStorage.setItem(key, value);
}

function remove(key: string): void {
  if (key === AUTH_TOKEN_KEY) clearAuthToken();
  else localStorage.removeItem(key);
}

function attempt(complaint: string, change: () => void): void {
  try {
    change();
  } catch (error) {
    console.error(complaint, error);
  }
}
