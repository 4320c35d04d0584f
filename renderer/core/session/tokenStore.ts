import type { BridgeResult } from '../../../bridge';
import { AUTH_TOKEN_KEY } from '../constants';
import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { learnServiceTime } from '../net';
import { readThroughKeyRing } from './keyRing';
import { clearAuthToken, markTokenRestored, setAuthToken } from './tokenSlot';

/**
 * Where the session token lies: in this window's memory, with a copy in the main process, encrypted,
 * from which the next window takes it. A copy that can't be written costs nothing but the next start.
 */
export const TokenStore = {
  save(token: string): void {
    setAuthToken(token);
    learnServiceTime(token);
    removeFromLocalStorage(AUTH_TOKEN_KEY);
    if (!hasDesktop()) return;
    report('guardar', desktopApi.persistentStore.set(AUTH_TOKEN_KEY, token));
  },

  clear({ isSignOut = false } = {}): void {
    clearAuthToken();
    removeFromLocalStorage(AUTH_TOKEN_KEY);
    if (!hasDesktop()) return;
    report('borrar', desktopApi.persistentStore.delete(AUTH_TOKEN_KEY, isSignOut));
  },

  async restore(): Promise<void> {
    try {
      removeFromLocalStorage(AUTH_TOKEN_KEY);
      const token = await readStoredToken();
      setAuthToken(token);
      if (token) learnServiceTime(token);
      logger.auth.log(`[TokenStore] ${token ? 'Testigo restaurado' : 'No había testigo guardado'}`);
    } catch (error) {
      logger.auth.error('[TokenStore] No se pudo leer el testigo:', error);
    } finally {
      markTokenRestored();
    }
  },
};

/** Earlier versions kept the session there, readable by everything on the disk. */
export function removeFromLocalStorage(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // Where nothing can be removed, nothing can lie.
  }
}

async function readStoredToken(): Promise<string | null> {
  if (!hasDesktop()) {
    logger.auth.warn('[TokenStore] Sin almacén seguro no hay testigo que restaurar');
    return null;
  }
  const answer = await readThroughKeyRing((mayAsk) =>
    desktopApi.persistentStore.get(AUTH_TOKEN_KEY, mayAsk),
  );
  return answer.success && typeof answer.data === 'string' ? answer.data : null;
}

async function report(deed: string, change: Promise<BridgeResult>): Promise<void> {
  try {
    const answer = await change;
    if (!answer.success) throw new Error(answer.error);
    logger.auth.log(`[TokenStore] ${deed}: hecho`);
  } catch (error) {
    logger.auth.error(`[TokenStore] No se pudo ${deed} el testigo:`, error);
  }
}
