import { type MouseEvent, useEffect, useRef } from 'react';

/**
 * For what opens over the page: handlers that keep the rest of the double click that opened it from
 * closing it again, and from answering a question that nobody has read. Nor does the rest of the one
 * that closes it reach what lay below. A press of a key has no `detail`.
 */
export function useFirstPress() {
  const isPressed = useRef(false);
  useEffect(() => skipRestOfDoubleClick, []);

  const heed = (event: MouseEvent) => {
    if (event.detail === 1) isPressed.current = true;
    if (event.detail > 1 && !isPressed.current) skip(event);
  };
  return { onMouseDownCapture: heed, onClickCapture: heed };
}

/** For a press under which something else comes to lie: the second press of a double click was not for that. */
export function skipRestOfDoubleClick(): void {
  const rest = new AbortController();
  const heed = (event: globalThis.MouseEvent) => {
    if (event.detail > 1) skip(event);
    else rest.abort();
  };
  for (const press of ['mousedown', 'click'] as const) {
    document.addEventListener(press, heed, { capture: true, signal: rest.signal });
  }
}

/** Lets who double-clicks everything play a voice note or mute themselves, in place of there and back. */
export function switchOnceAtDoubleClick(): void {
  const heed = (event: globalThis.MouseEvent) => {
    if (event.detail < 2 || !(event.target instanceof Element)) return;
    const control = event.target.closest('label')?.control ?? event.target;
    if (control.closest('[aria-pressed], [type=checkbox]')) skip(event);
  };
  document.addEventListener('click', heed, { capture: true });
}

function skip(event: Pick<Event, 'preventDefault' | 'stopPropagation'>): void {
  event.preventDefault();
  event.stopPropagation();
}
