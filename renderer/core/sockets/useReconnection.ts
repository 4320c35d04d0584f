import { useEffect, useEffectEvent } from 'react';
import { addListeners } from './addListeners';
import type { MessagingEvents } from './messagingEvents';
import { messagingSocketService } from './messagingSocket';

/** Tries what has failed once more whenever the line to the service is back. */
export function useReconnection(hasFailed: boolean, tryAgain: () => unknown): void {
  const onConnect = useEffectEvent(() => void tryAgain());
  useEffect(() => {
    if (!hasFailed) return;
    return addListeners<MessagingEvents>(messagingSocketService, { connect: () => onConnect() });
  }, [hasFailed]);
}
