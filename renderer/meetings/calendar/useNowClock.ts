import { useEffect, useState } from 'react';
import { serviceNow } from '../../core/times';
import { endOfDay, minuteOfDay, startOfDay } from '../dates';

const NOW_TICK_MS = 60_000;

/** By the service's clock, like the meetings, in milliseconds; it may lag by a minute. */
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
  const timestamp = serviceNow();
  const todayStart = startOfDay(timestamp);
  const minute = minuteOfDay(timestamp, todayStart, endOfDay(timestamp));
  return { timestamp, todayStart, minute };
}
