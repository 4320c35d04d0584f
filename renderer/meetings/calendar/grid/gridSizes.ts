/** In pixels. */
export const HOUR_HEIGHT_PX = 48;
export const MINUTE_HEIGHT_PX = HOUR_HEIGHT_PX / 60;
export const GRID_HEIGHT_PX = 24 * HOUR_HEIGHT_PX;

const DEFAULT_SCROLL_HOUR = 8;

interface FirstView {
  /** Where now is, when the only day shown is today. */
  nowMinute: number | undefined;
  /** Of the first meeting that is shown. */
  firstMinute: number | undefined;
  visibleHeight: number;
}

/** How far the grid is scrolled when it opens: to now, else to the first meeting. */
export function initialScrollTop({ nowMinute, firstMinute, visibleHeight }: FirstView): number {
  const halfHour = HOUR_HEIGHT_PX / 2;
  const target =
    nowMinute === undefined
      ? (firstMinute ?? DEFAULT_SCROLL_HOUR * 60) * MINUTE_HEIGHT_PX - halfHour
      : nowMinute * MINUTE_HEIGHT_PX - (visibleHeight / 2 || halfHour);
  return Math.max(0, Math.min(target, GRID_HEIGHT_PX - visibleHeight));
}
