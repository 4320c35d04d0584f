import { useEffect, useEffectEvent, useRef } from 'react';

/**
 * An effect for what reaches beyond the page, such as a call that is placed or hung up. In development
 * React takes every new screen away and back at once: that neither ends it nor begins it twice.
 * It begins anew with another key.
 */
export function useLastingEffect(begin: () => (() => void) | undefined, key?: unknown): void {
  const start = useEffectEvent(begin);
  const running = useRef<{ key: unknown; end?: () => void }>(null);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    if (!running.current || running.current.key !== key) {
      running.current?.end?.();
      running.current = { key, end: start() };
    }
    return () => {
      isShown.current = false;
      queueMicrotask(() => {
        if (isShown.current) return;
        running.current?.end?.();
        running.current = null;
      });
    };
  }, [key]);
}
