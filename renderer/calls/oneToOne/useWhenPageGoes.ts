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

/** Runs when the person goes on to another screen of the window. */
export function useWhenScreenGoes(act: () => void): void {
  const run = useEffectEvent(act);
  useEffect(() => () => run(), []);
}
