import { useEffect, useEffectEvent } from 'react';
import { logger } from '../../core/log';

/** Somebody whose connection is bad comes back, or the service tells that they are gone for good. */
const LAST_HUMAN_WAIT_MS = 2000;

/** Runs once nobody has come back in time. */
export function useWhenLeftAlone(isAlone: boolean, act: () => void): void {
  const run = useEffectEvent(act);
  useEffect(() => {
    if (!isAlone) return;
    logger.call.log('No queda nadie al otro lado, esperando el aviso del servidor…');
    const timer = setTimeout(() => run(), LAST_HUMAN_WAIT_MS);
    return () => clearTimeout(timer);
  }, [isAlone]);
}
