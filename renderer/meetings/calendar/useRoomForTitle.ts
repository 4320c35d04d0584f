import { type RefObject, useLayoutEffect, useRef } from 'react';

const TIGHT = 'calendar-header-tight';

/**
 * Makes a header tight as soon as its title would be cut, which depends on the language. To measure it
 * costs much in a full calendar, so `texts` says when they have changed.
 */
export function useRoomForTitle(texts: string): RefObject<HTMLElement | null> {
  const header = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new text can take more room
  useLayoutEffect(() => widenTitle(header.current), [texts]);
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
