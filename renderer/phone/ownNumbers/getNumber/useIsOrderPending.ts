import { useCallback, useState, useSyncExternalStore } from 'react';
import { orderKeys } from './orderKeys';

/** Whether a number is ordered, here or in a wizard that is closed by now, and nobody has answered yet. */
export function useIsOrderPending(): boolean {
  const [keys] = useState(orderKeys);
  return useSyncExternalStore(
    useCallback((listener) => keys.subscribe(listener), [keys]),
    () => keys.isPending(),
  );
}
