import { useEffect } from 'react';
import { isFocusHeldBack } from './holdBackFocus';

const LOOK_EVERY_MS = 100;
/** Some screens are read from the disk first. */
const LONGEST_LOOK_MS = 3000;

/**
 * When what was pressed has gone with its screen, the heading of the new one gets the focus: by that a screen
 * reader says where one is. It takes the focus from nothing that has it.
 */
export function useHeadingFocus(screen: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each screen.
  useEffect(() => {
    const isOver = AbortSignal.timeout(LONGEST_LOOK_MS);
    const timer = setInterval(() => {
      const heading = document.querySelector<HTMLElement>('main h1');
      const isFree = document.activeElement === document.body && !isFocusHeldBack();
      if (!heading && isFree && !isOver.aborted) return;
      clearInterval(timer);
      if (!heading || !isFree) return;
      heading.tabIndex = -1;
      heading.focus({ preventScroll: true });
    }, LOOK_EVERY_MS);
    return () => clearInterval(timer);
  }, [screen]);
}
