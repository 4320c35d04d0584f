import { desktopApi, hasDesktop } from '../core/desktop';
import { logger } from '../core/log';

/** What is stored of the person who leaves can't be read until they come back. */
export function closeAccountDatabase(): void {
  if (!hasDesktop()) return;
  desktopApi.db.cerrarLaDeEstaCuenta().catch((error) => {
    logger.auth.warn('[Sesión] No se pudo cerrar la base:', error);
  });
}
