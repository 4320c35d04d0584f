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

/** The one under way. It ends when the computer goes to sleep again: the next wake begins anew. */
let reconnection: object | undefined;

/** A computer that wakes up tells so, and often also that the network is back. */
async function reconnect(): Promise<void> {
  if (reconnection) return;
  const own = {};
  reconnection = own;
  try {
    await callSocketService.forceReconnect();
    if (reconnection === own) await messagingSocketService.forceReconnect();
  } catch (error) {
    logger.socket.error('[App] Error reconectando tras wake:', error);
  }
  if (reconnection === own) reconnection = undefined;
}

function disconnect(): void {
  reconnection = undefined;
  callSocketService.disconnect();
  messagingSocketService.disconnect();
}

function reconnectCallsWhenVisible(): void {
  if (document.visibilityState !== 'visible' || callSocketService.isConnected()) return;
  callSocketService.forceReconnect().catch((error) => {
    logger.socket.error('[App] Error reconectando socket principal tras foreground:', error);
  });
}
