import { useEffect, useEffectEvent, useState } from 'react';

/** Whether something has lasted for too long. */
export function useStuckTimer(isRunning: boolean, delayMs: number, onStuck: () => void) {
  const [stuck, setStuck] = useState(false);
  const [resets, setResets] = useState(0);
  const tell = useEffectEvent(onStuck);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each reset gives it the whole time again.
  useEffect(() => {
    setStuck(false);
    if (!isRunning) return;
    const timer = setTimeout(() => {
      setStuck(true);
      tell();
    }, delayMs);
    return () => clearTimeout(timer);
  }, [isRunning, delayMs, resets]);
  return { stuck, reset: () => setResets((count) => count + 1) };
}
