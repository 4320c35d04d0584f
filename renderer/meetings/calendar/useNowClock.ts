import { useEffect, useState } from 'react';

const NOW_TICK_MS = 60_000;

/** The time, in milliseconds; it may lag by a minute. */
export function useNowClock(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), NOW_TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return now;
}
