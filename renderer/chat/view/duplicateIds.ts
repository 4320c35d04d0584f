import { useEffect, useRef } from 'react';
import { logger } from '../../core/log';

/** Each once, in the order in which they come a second time. */
export function findDuplicateIds(items: readonly { id: string }[]): string[] {
  const seen = new Set<string>();
  const repeated = new Set<string>();
  for (const { id } of items) {
    if (seen.has(id)) repeated.add(id);
    seen.add(id);
  }
  return [...repeated];
}

/** Messages that come twice are drawn wrongly, and only the log can tell why. */
export function useDuplicateReport(items: readonly { id: string }[]): void {
  const reported = useRef('');
  useEffect(() => {
    const ids = findDuplicateIds(items);
    if (ids.length === 0 || ids.join() === reported.current) return;
    reported.current = ids.join();
    const first = ids.slice(0, 5).join(', ');
    logger.messaging.error(`[Chat] La lista trae ${ids.length} id(s) repetido(s): ${first}`);
  }, [items]);
}
