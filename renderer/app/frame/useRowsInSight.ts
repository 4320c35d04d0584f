import { type RefObject, useLayoutEffect, useState } from 'react';

/** Drawn above and below what can be seen, so that nothing is missing while it moves. */
const SPARE_ROWS = 12;
/** The drawing changes only every so many rows. */
const STEP_ROWS = 6;

/** Which rows of equal height an element that scrolls has to draw: from `first`, before `end`. */
export function useRowsInSight(
  scroller: RefObject<HTMLElement | null>,
  rowHeightPx: number,
): { first: number; end: number } {
  const [rows, setRows] = useState({ first: 0, end: SPARE_ROWS });

  useLayoutEffect(() => {
    const element = scroller.current;
    if (!element) return;
    const look = () => {
      const { scrollTop, clientHeight } = element;
      const place = (px: number) => Math.floor(px / rowHeightPx / STEP_ROWS) * STEP_ROWS;
      const first = Math.max(0, place(scrollTop) - SPARE_ROWS);
      const end = place(scrollTop + clientHeight) + STEP_ROWS + SPARE_ROWS;
      setRows((old) => (old.first === first && old.end === end ? old : { first, end }));
    };
    const size = new ResizeObserver(look);
    size.observe(element);
    element.addEventListener('scroll', look, { passive: true });
    look();
    return () => {
      size.disconnect();
      element.removeEventListener('scroll', look);
    };
  }, [scroller, rowHeightPx]);

  return rows;
}
