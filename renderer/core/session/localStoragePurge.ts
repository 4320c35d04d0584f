import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';

const PURGED_KEY = 'tavio.rastro.purgado.v2';

/**
 * Earlier versions kept the session token in the local storage, and the words of meeting chats. The
 * files are made anew for it once on each installation.
 */
export async function purgeLegacyStoreOnce(): Promise<void> {
  if (!hasDesktop()) return;
  try {
    const flag = await desktopApi.persistentStore.get(PURGED_KEY);
    if ((flag.success && flag.data) || !(await purgeLocalStorage())) return;
    await desktopApi.persistentStore.set(PURGED_KEY, true);
    logger.auth.log('[Rastro] Almacén local purgado: los testigos viejos ya no están en el disco');
  } catch (error) {
    logger.auth.warn('[Rastro] No se pudo purgar el rastro:', error);
  }
}

/**
 * A deleted value lives on in the storage's files for long, so these are made anew. Every setting
 * survives. Answers whether it worked.
 */
export async function purgeLocalStorage(): Promise<boolean> {
  if (!hasDesktop()) return false;
  const settings = snapshotLocalStorage();
  const answer = await desktopApi.borrarElAlmacenLocalDeVerdad();
  if (!answer.success) {
    logger.auth.warn('[Rastro] No se pudo borrar el almacén local:', answer.error);
    return false;
  }
  localStorage.clear();
  for (const [key, value] of settings) {
    try {
      localStorage.setItem(key, value);
    } catch (error) {
      logger.auth.warn(`[Rastro] No se pudo reponer «${key}»:`, error);
    }
  }
  return true;
}

function snapshotLocalStorage(): Map<string, string> {
  const settings = new Map<string, string>();
  for (let index = 0; index < localStorage.length; index += 1) {
    const key = localStorage.key(index);
    const value = key === null ? null : localStorage.getItem(key);
    if (key !== null && value !== null) settings.set(key, value);
  }
  return settings;
}
