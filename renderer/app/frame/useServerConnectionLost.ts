import { useEffect, useState } from 'react';
import { logger } from '../../core/log';
import { addListeners, callSocketService, messagingSocketService } from '../../core/sockets';
import { LocalDataStore } from '../startup';

/** Most breaks are over before anybody has to know. */
const CONNECTION_LOST_DELAY_MS = 6000;

/** Whether calls or messages have not been able to arrive for a while. */
export function useServerConnectionLost(): boolean {
  // Without the account's data the window doesn't even try to connect.
  const isReady = LocalDataStore((state) => state.phase === 'open');
  const [isLost, setIsLost] = useState(false);

  useEffect(() => {
    if (!isReady) return;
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
      setIsLost(false);
      for (const remove of removers) remove();
    };
  }, [isReady]);

  return isLost;
}
