import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Lifts a popover above everything that is drawn when it appears, dialogs too. */
export function useTopLayer<Popover extends HTMLElement>(): RefObject<Popover | null> {
  const popover = useRef<Popover>(null);
  useLayoutEffect(() => {
    // Guests bring their own browser: an old one draws it in its place on the page.
    if (popover.current && 'showPopover' in popover.current) popover.current.showPopover();
  }, []);
  return popover;
}
