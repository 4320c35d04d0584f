import { type RefObject, useLayoutEffect, useRef } from 'react';

/** So soon nobody presses on purpose what they have only just seen. */
const UNSEEN_MS = 300;

/**
 * For what comes to lie under the pointer by itself: whoever was about to press meant what lay there
 * before. Keys and the focus stay as they are.
 */
export function ignorePointer(element: Element | null, ms = UNSEEN_MS): void {
  element?.animate({ pointerEvents: ['none', 'none'] }, ms);
}

/** For a place where one button takes that of another, also by itself: when a call ends, say. */
export function useChangingPlace<Place extends HTMLElement>(
  shown: unknown,
): RefObject<Place | null> {
  const place = useRef<Place>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each change brings something else there.
  useLayoutEffect(() => ignorePointer(place.current), [shown]);
  return place;
}
