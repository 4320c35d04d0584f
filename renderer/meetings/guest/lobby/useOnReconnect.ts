import { useEffect, useEffectEvent, useRef } from 'react';

/** Calls back when a connection returns after a loss; its first time doesn't count. */
export function useOnReconnect(connected: boolean, callback: () => void): void {
  const wasConnected = useRef(false);
  const wasLost = useRef(false);
  const tell = useEffectEvent(callback);
  useEffect(() => {
    if (connected) {
      if (wasLost.current) tell();
      wasConnected.current = true;
      wasLost.current = false;
    } else {
      wasLost.current = wasConnected.current;
    }
  }, [connected]);
}
