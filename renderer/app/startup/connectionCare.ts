import { useEffect } from 'react';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { closeDeadConnections } from '../../core/net';
import { onDeadLines } from '../../core/onDeadLines';
import {
  callSocketService,
  closeLines,
  messagingSocketService,
  reopenLines,
} from '../../core/sockets';
import { listen } from '../listen';

/** Lets the sockets go before the computer sleeps, and has them back as soon as there is a way. */
export function useConnectionCare(enabled: boolean): void {
  // Those of all windows, and also before somebody signs in.
  useEffect(() => onDeadLines(closeDeadConnections), []);
  useEffect(() => {
    if (!enabled) return;
    const removers = [
      listen(window, 'online', reconnect),
      listen(document, 'visibilitychange', reconnectCallsWhenVisible),
      onDeadLines(reconnect),
    ];
    if (hasDesktop()) removers.push(desktopApi.system.onSystemSuspended(disconnect));
    return () => {
      for (const remove of removers) remove();
    };
  }, [enabled]);
}

const disconnect = () => closeLines(callSocketService, messagingSocketService);
const reconnect = () => reopenLines(callSocketService, messagingSocketService);

function reconnectCallsWhenVisible(): void {
  if (document.visibilityState !== 'visible' || callSocketService.isConnected()) return;
  callSocketService.forceReconnect().catch((error) => {
    logger.socket.error('[App] Error reconectando socket principal tras foreground:', error);
  });
}
