import { useEffect, useEffectEvent } from 'react';
import { logger } from '../../core/log';

/** On a slow line it takes some seconds to connect anew. Who hangs up tells it, which ends the call at once. */
export const COMES_BACK_WITHIN_MS = 10_000;
/** A closed room is sooner here than the service's words why. */
export const REASON_COMES_WITHIN_MS = 2000;

/** Runs once nobody has come back in time, nor the service has said that the call is over. */
export function useWhenLeftAlone(isAlone: boolean, waitMs: number, act: () => void): void {
  const run = useEffectEvent(act);
  useEffect(() => {
    if (!isAlone) return;
    logger.call.log('No queda nadie al otro lado, esperando el aviso del servidor…');
    const timer = setTimeout(() => run(), waitMs);
    return () => clearTimeout(timer);
  }, [isAlone, waitMs]);
}
