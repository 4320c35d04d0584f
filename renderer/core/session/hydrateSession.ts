import { hasDesktop } from '../desktop';
import { logger } from '../log';
import { AuthStore } from './authStore';
import { purgeLegacyStoreOnce } from './localStoragePurge';
import { TokenStore } from './tokenStore';
import { waitUntil } from './waitUntil';

const LONGEST_WAIT_FOR_DESKTOP_MS = 2000;

let hydration: Promise<void> | undefined;

/**
 * Gives the window back its token and then its state. However often asked, it happens once. A page
 * without the desktop is signed out.
 */
export function hydrateSession(): Promise<void> {
  hydration ??= hydrate();
  return hydration;
}

async function hydrate(): Promise<void> {
  logger.auth.log('[Sesión] Restaurando la sesión de la ventana...');
  await waitUntil(hasDesktop, LONGEST_WAIT_FOR_DESKTOP_MS);
  await TokenStore.restore();
  void purgeLegacyStoreOnce();
  await AuthStore.persist.rehydrate();
}
