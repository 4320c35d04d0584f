import { useEffect, useState } from 'react';

/** In whole seconds. The start is told by `performance.now()`, which nobody sets right meanwhile. */
export function useCallDuration(call: { startTime: number | null; isActive: boolean }): number {
  const { startTime, isActive } = call;
  const [now, setNow] = useState(0);
  useEffect(() => {
    if (!isActive || startTime === null) return;
    const tick = () => setNow(performance.now());
    tick();
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [isActive, startTime]);
  if (!isActive || startTime === null) return 0;
  return Math.max(0, Math.floor((now - startTime) / 1000));
}
