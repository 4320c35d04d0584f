import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { noticeStore } from './noticeStore';

/** Takes away what the window and the desktop still show. */
export function forgetNotices(): void {
  noticeStore.getState().ocultar();
  if (!hasDesktop()) return;
  desktopApi.cerrarLosAvisos().catch((error) => {
    logger.auth.warn('[Sesión] No se pudieron retirar los avisos:', error);
  });
}
