import { useEffect, useState } from 'react';
import { logger } from '../../core/log';
import { addListeners, callSocketService, messagingSocketService } from '../../core/sockets';

/** Most breaks are over before anybody has to know. */
const CONNECTION_LOST_DELAY_MS = 6000;

/** Whether calls or messages have not been able to arrive for a while. */
export function useServerConnectionLost(): boolean {
  const [isLost, setIsLost] = useState(false);

  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const isConnected = () =>
      callSocketService.isConnected() && messagingSocketService.isConnected();
    const connected = () => {
      if (!isConnected()) return;
      clearTimeout(timer);
      timer = undefined;
      setIsLost(false);
    };
    const interrupted = () => {
      timer ??= setTimeout(() => {
        timer = undefined;
        logger.socket.warn('[Conexión] Sigue caída; avisando al usuario');
        setIsLost(true);
      }, CONNECTION_LOST_DELAY_MS);
    };
    const removers = [
      addListeners(callSocketService, {
        connect: connected,
        disconnect: interrupted,
        connect_error: interrupted,
      }),
      addListeners(messagingSocketService, { connect: connected, disconnect: interrupted }),
    ];
    if (!isConnected()) interrupted();
    return () => {
      clearTimeout(timer);
      for (const remove of removers) remove();
    };
  }, []);

  return isLost;
}
