import { useEffect, useState } from 'react';

/** How often the flag went on since the screen opened. */
export function useTurnOnCount(flag: boolean): number {
  const [seen, setSeen] = useState({ flag, count: 0 });
  if (flag === seen.flag) return seen.count;
  const count = seen.count + (flag ? 1 : 0);
  setSeen({ flag, count });
  return count;
}

/** The value, for a while: each new one gets the whole time. */
export function useFleetingValue<Value>(value: Value | null, delayMs: number): Value | null {
  const [expired, setExpired] = useState<Value | null>(null);
  useEffect(() => {
    setExpired(null);
    if (value === null) return;
    const timer = setTimeout(() => setExpired(value), delayMs);
    return () => clearTimeout(timer);
  }, [value, delayMs]);
  return value === expired ? null : value;
}
