import { useEffect, useState } from 'react';
import { serviceNow } from '../../../core/times';

export type PassState = 'ok' | 'expiring' | 'expired';

const WARNING_MS = 5 * 60_000;
const LOOK_EVERY_MS = 30_000;

/** How long a guest may still do more than listen. */
export function usePassState(expiresAt: number | undefined): PassState {
  const [state, setState] = useState(() => passStateAt(expiresAt));
  useEffect(() => {
    const look = () => setState(passStateAt(expiresAt));
    look();
    const timer = setInterval(look, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [expiresAt]);
  return state;
}

function passStateAt(expiresAt: number | undefined): PassState {
  if (expiresAt === undefined) return 'ok';
  const remainingMs = expiresAt - serviceNow();
  if (remainingMs <= 0) return 'expired';
  return remainingMs <= WARNING_MS ? 'expiring' : 'ok';
}
