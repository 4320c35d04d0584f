import { type RefObject, useLayoutEffect, useRef } from 'react';

const TIGHT = 'calendar-header-tight';

/** Makes a header tight as soon as its title would be cut, which depends on the language. */
export function useRoomForTitle(): RefObject<HTMLElement | null> {
  const header = useRef<HTMLElement>(null);
  // Without dependencies: every new text can take more room.
  useLayoutEffect(() => widenTitle(header.current));
  useLayoutEffect(() => {
    if (!header.current) return;
    const observer = new ResizeObserver(() => widenTitle(header.current));
    observer.observe(header.current);
    return () => observer.disconnect();
  }, []);
  return header;
}

function widenTitle(header: HTMLElement | null): void {
  const title = header?.querySelector('h1 span');
  if (!header || !title) return;
  header.classList.remove(TIGHT);
  header.classList.toggle(TIGHT, title.scrollWidth > title.clientWidth);
}
