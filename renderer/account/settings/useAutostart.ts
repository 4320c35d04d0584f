import { useEffect, useState } from 'react';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';

/** Whether the system starts the application at login. What shows is always what the system says. */
export function useAutostart() {
  const [state, setState] = useState({ available: false, enabled: false, needsApproval: false });
  const [asking, setAsking] = useState(true);

  useEffect(() => {
    if (!hasDesktop()) return setAsking(false);
    desktopApi.autostart
      .get()
      .then(setState)
      .catch((error) => logger.general.warn('[Autostart] no se ha podido leer el ajuste:', error))
      .finally(() => setAsking(false));
  }, []);

  async function set(enabled: boolean): Promise<void> {
    try {
      setState(await desktopApi.autostart.set(enabled));
    } catch (error) {
      logger.general.warn('[Autostart] no se ha podido cambiar el ajuste:', error);
    }
  }

  return { ...state, asking, set };
}
