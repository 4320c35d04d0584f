import { useEffect, useEffectEvent } from 'react';

/** Runs when the window closes, by whatever means; only requests that outlive it get through. */
export function useWhenPageGoes(act: () => void): void {
  const run = useEffectEvent(act);
  useEffect(() => {
    const listener = () => run();
    window.addEventListener('pagehide', listener);
    return () => window.removeEventListener('pagehide', listener);
  }, []);
}
