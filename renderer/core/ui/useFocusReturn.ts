import { type RefObject, useLayoutEffect } from 'react';

/** When the element goes while the focus is inside, what had the focus before it came gets it back. */
export function useFocusReturn(element: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const place = element.current;
    const before = document.activeElement;
    return () => {
      const isFocusInside = place?.contains(document.activeElement);
      if (isFocusInside && before instanceof HTMLElement) before.focus();
    };
  }, [element]);
}
