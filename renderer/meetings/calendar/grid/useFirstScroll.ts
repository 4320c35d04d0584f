import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { initialScrollTop } from './gridSizes';

interface FirstScrollOptions {
  firstDay: number | undefined;
  /** Of the earliest meeting shown. */
  firstMinute: number | undefined;
  nowMinute: number;
  isOnlyToday: boolean;
  isLoaded: boolean;
  isDragging: boolean;
  /** Grows each time that the person asks for the present time. */
  nowRequests: number;
}

/**
 * Shows the first meeting or the present time once for each first day. Until the meetings have loaded
 * it follows them, unless the person has begun to do something here.
 */
export function useFirstScroll(options: FirstScrollOptions) {
  const { firstDay, firstMinute, isLoaded, isDragging, nowRequests } = options;
  const scroller = useRef<HTMLDivElement>(null);
  const last = useRef({ firstDay, nowRequests, top: 0, isDone: false });

  const scroll = useEffectEvent((element: HTMLElement) => {
    const before = last.current;
    const isNowWanted = nowRequests !== before.nowRequests;
    const isSettled = before.isDone || isDragging || element.scrollTop !== before.top;
    if (isSettled && !isNowWanted && firstDay === before.firstDay) {
      before.isDone = true;
      return;
    }
    element.scrollTop = initialScrollTop({
      nowMinute: isNowWanted || options.isOnlyToday ? options.nowMinute : undefined,
      firstMinute,
      visibleHeight: element.clientHeight,
    });
    const isDone = isNowWanted || isLoaded;
    last.current = { firstDay, nowRequests, top: element.scrollTop, isDone };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them can ask for another place.
  useLayoutEffect(() => {
    if (scroller.current) scroll(scroller.current);
  }, [firstDay, firstMinute, isLoaded, isDragging, nowRequests]);

  return scroller;
}
