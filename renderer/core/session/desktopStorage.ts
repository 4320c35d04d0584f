import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { KeyRingStore } from './keyRing';
import { removeFromLocalStorage } from './tokenStore';

const WRITE_DELAY_MS = 300;

let pending: { name: string; text: string } | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Keeps the state of `AuthStore` in the main process, encrypted. The store writes at every change;
 * only the last one of a burst crosses the bridge. Nothing ever goes to the local storage.
 */
export const DesktopStorage = {
  async getItem(name: string): Promise<string | null> {
    if (!hasDesktop()) {
      removeFromLocalStorage(name);
      return null;
    }
    try {
      const answer = await desktopApi.persistentStore.get(name);
      const found = answer.success && (answer.data ?? null) !== null;
      logger.auth.log(`[DesktopStorage] ${name}: ${found ? 'con valor' : 'sin valor'}`);
      return found ? JSON.stringify(answer.data) : null;
    } catch (error) {
      logger.auth.error(`[DesktopStorage] No se pudo leer ${name}:`, error);
      return null;
    }
  },

  async setItem(name: string, text: string): Promise<void> {
    clearTimeout(timer);
    pending = { name, text };
    timer = setTimeout(writePending, WRITE_DELAY_MS);
  },

  async removeItem(name: string, { isSignOut = false } = {}): Promise<void> {
    clearTimeout(timer);
    pending = undefined;
    try {
      if (hasDesktop()) {
        const answer = await desktopApi.persistentStore.delete(name, isSignOut);
        if (!answer.success) throw new Error(answer.error);
      }
    } catch (error) {
      logger.auth.error(`[DesktopStorage] No se pudo borrar ${name}:`, error);
    }
    removeFromLocalStorage(name);
  },
};

// Quitting right after a sign-in must not lose it.
window.addEventListener('pagehide', () => void writePending());

async function writePending(): Promise<void> {
  if (!pending) return;
  const { name, text } = pending;
  pending = undefined;
  if (KeyRingStore.getState().phase === 'left-shut' && !JSON.parse(text).state?.isAuthenticated) {
    // Nobody has signed out: the session that can't be read now has its turn when the key ring opens.
    return;
  }
  if (!hasDesktop()) {
    logger.auth.warn(
      '[DesktopStorage] Sin almacén seguro la sesión no se guarda, y en claro no se escribe',
    );
    return;
  }
  try {
    const answer = await desktopApi.persistentStore.set(name, JSON.parse(text));
    if (!answer.success) throw new Error(answer.error);
    logger.auth.log(`[DesktopStorage] ${name} guardado`);
  } catch (error) {
    logger.auth.error(`[DesktopStorage] No se pudo guardar ${name}:`, error);
  }
}
