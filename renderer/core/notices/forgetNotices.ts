import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { noticeStore } from './noticeStore';

/** Takes back what the desktop shows about this. */
export async function withdrawNotice(about: string): Promise<void> {
  if (!hasDesktop()) return;
  try {
    await desktopApi.cerrarLosAvisos(about);
  } catch (error) {
    logger.general.warn('[Notifications] No se pudo retirar:', error);
  }
}

/** Takes away what the window and the desktop still show. */
export function forgetNotices(): void {
  noticeStore.getState().ocultar();
  if (!hasDesktop()) return;
  desktopApi.cerrarLosAvisos().catch((error) => {
    logger.auth.warn('[Sesión] No se pudieron retirar los avisos:', error);
  });
}
