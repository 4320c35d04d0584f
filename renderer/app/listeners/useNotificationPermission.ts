import { useEffect } from 'react';
import { logger } from '../../core/log';
import { requestNotificationPermission } from '../../core/notices';

/** Asks once for each start of the window. */
export function useNotificationPermission(): void {
  useEffect(() => {
    requestNotificationPermission().catch((error) => {
      logger.general.warn('[App] No se pudo pedir permiso de notificaciones:', error);
    });
  }, []);
}
