import { type RefObject, useLayoutEffect, useState } from 'react';

/** Opened again, the calendar is mostly as wide as before, and needn't be drawn twice. */
let lastWidth = 0;

/** In pixels. */
export function useWidth(element: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(lastWidth);
  useLayoutEffect(() => {
    const measured = element.current;
    if (!measured) return;
    const measure = () => {
      lastWidth = measured.clientWidth;
      setWidth(lastWidth);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(measured);
    return () => observer.disconnect();
  }, [element]);
  return width;
}
