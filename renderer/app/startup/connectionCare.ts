import { useEffect } from 'react';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { listen } from '../listen';

/** Lets the sockets go before the computer sleeps, and has them back as soon as there is a way. */
export function useConnectionCare(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    const removers = [
      listen(window, 'online', reconnect),
      listen(document, 'visibilitychange', reconnectCallsWhenVisible),
    ];
    if (hasDesktop()) {
      removers.push(
        desktopApi.system.onSystemSuspended(disconnect),
        desktopApi.system.onSystemResumed(reconnect),
      );
    }
    return () => {
      for (const remove of removers) remove();
    };
  }, [enabled]);
}

let isReconnecting = false;

/** A computer that wakes up tells so, and often also that the network is back. */
async function reconnect(): Promise<void> {
  if (isReconnecting) return;
  isReconnecting = true;
  try {
    await callSocketService.forceReconnect();
    await messagingSocketService.forceReconnect();
  } catch (error) {
    logger.socket.error('[App] Error reconectando tras wake:', error);
  }
  isReconnecting = false;
}

function disconnect(): void {
  callSocketService.disconnect();
  messagingSocketService.disconnect();
}

function reconnectCallsWhenVisible(): void {
  if (document.visibilityState !== 'visible' || callSocketService.isConnected()) return;
  callSocketService.forceReconnect().catch((error) => {
    logger.socket.error('[App] Error reconectando socket principal tras foreground:', error);
  });
}
