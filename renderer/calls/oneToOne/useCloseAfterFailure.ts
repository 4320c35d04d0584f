import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import { CLOSE_AFTER_END_MS, closeOrNavigate } from './closeOrNavigate';

/** Closes the screen of a call that could not be joined, once there was time to read why. */
export function useCloseAfterFailure(hasFailed: boolean): void {
  const navigate = useNavigate();
  const close = useEffectEvent(() => void closeOrNavigate(navigate));
  useEffect(() => {
    if (!hasFailed) return;
    // Whoever has gone back by then may be anywhere in the main window.
    const timer = setTimeout(() => close(), CLOSE_AFTER_END_MS);
    return () => clearTimeout(timer);
  }, [hasFailed]);
}
