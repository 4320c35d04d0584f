import { useEffect, useState } from 'react';
import { endOfDay, minuteOfDay, startOfDay } from '../dates';

const NOW_TICK_MS = 60_000;

/** In milliseconds; it may lag by a minute. */
export interface NowClock {
  timestamp: number;
  todayStart: number;
  /** Since midnight, by the clock on the wall. */
  minute: number;
}

export function useNowClock(): NowClock {
  const [now, setNow] = useState(readClock);
  useEffect(() => {
    const timer = setInterval(() => setNow(readClock()), NOW_TICK_MS);
    return () => clearInterval(timer);
  }, []);
  return now;
}

function readClock(): NowClock {
  const timestamp = Date.now();
  const todayStart = startOfDay(timestamp);
  const minute = minuteOfDay(timestamp, todayStart, endOfDay(timestamp));
  return { timestamp, todayStart, minute };
}
