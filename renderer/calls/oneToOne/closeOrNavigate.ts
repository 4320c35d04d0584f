import type { NavigateFunction } from 'react-router';
import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';

/** Long enough to read that the call is over. */
export const CLOSE_AFTER_END_MS = 1500;

/** Leaves the screen of a call: closes its own window, or goes back to the main window's start. */
export async function closeOrNavigate(navigate: NavigateFunction): Promise<void> {
  try {
    if (await desktopApi.callWindow.isCallWindow()) {
      const answer = await desktopApi.callWindow.close();
      if (answer.success) return;
      throw new Error(answer.error);
    }
  } catch (error) {
    logger.call.error('No se pudo cerrar la ventana de llamada:', error);
  }
  // The way back would lead into a call that is over.
  navigate('/', { replace: true });
}
