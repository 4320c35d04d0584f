import { useLayoutEffect, useRef } from 'react';

/** Fields that are disabled while a request runs lose the focus. This gives it back afterwards. */
export function useKeptFocus(isBusy: boolean): void {
  const focused = useRef<Element | null>(null);
  useLayoutEffect(() => {
    if (isBusy) focused.current = document.activeElement;
    else if (focused.current instanceof HTMLElement) focused.current.focus();
  }, [isBusy]);
}
