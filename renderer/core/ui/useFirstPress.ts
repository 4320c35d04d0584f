import { type MouseEvent, useRef } from 'react';

/**
 * For what opens over the page: handlers that keep the rest of the double click that opened it from
 * closing it again, and from answering a question that nobody has read. A press of a key has no `detail`.
 */
export function useFirstPress() {
  const isPressed = useRef(false);
  const heed = (event: MouseEvent) => {
    if (event.detail === 1) isPressed.current = true;
    if (event.detail < 2 || isPressed.current) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return { onMouseDownCapture: heed, onClickCapture: heed };
}
