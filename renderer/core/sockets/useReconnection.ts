import { useEffect, useEffectEvent, useRef } from 'react';
import { addListeners } from './addListeners';
import type { MessagingEvents } from './messagingEvents';
import { messagingSocketService } from './messagingSocket';

/**
 * Tries what has failed once more whenever the line to the service is back. What was under way then may have
 * waited on the old one: it is tried again as soon as it fails.
 */
export function useReconnection(
  { isUnderWay, hasFailed }: { isUnderWay: boolean; hasFailed: boolean },
  tryAgain: () => unknown,
): void {
  const isOverdue = useRef(false);
  const onConnect = useEffectEvent(() => {
    if (hasFailed) void tryAgain();
    else isOverdue.current = true;
  });
  useEffect(() => {
    if (!isUnderWay && !hasFailed) return;
    if (hasFailed && isOverdue.current) onConnect();
    isOverdue.current = false;
    return addListeners<MessagingEvents>(messagingSocketService, { connect: () => onConnect() });
  }, [isUnderWay, hasFailed]);
}
