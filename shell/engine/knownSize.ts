/** As the page counts it: at a scale of 2 each of its pixels has four of the display. */
export interface Size {
  width: number;
  height: number;
}

export interface KnownSize {
  /** As the person has left the window. */
  wish: Size;
  /** As large as it was at this scale, which can have too little room. */
  real: Size;
  scale: number;
}

/**
 * Whether the desktop itself has given the window a size at the new scale, as many do with every window: as
 * large as before, cut to the screen, or as it was the last time at this scale. The others leave it its pixels.
 */
export function isKeptByDesktop(
  before: KnownSize,
  now: Size,
  scale: number,
  /** The most that there is room for. Some desktops tell it in the measure of the scale before. */
  wanted: Size,
): boolean {
  const { wish, real } = before;
  // GNOME can reckon its own title bar at the scale before.
  if (isSame(wanted, wish) && !isSame(now, wish) && isSame(now, wish, TITLE_BAR_HEIGHT))
    return false;
  const hasMorePixels = SIDES.some(
    (side) => now[side] * scale > real[side] * before.scale + ROUNDING,
  );
  if (hasMorePixels) return true;
  // The smallest size of the scale before can have held it up.
  const isTooLarge = SIDES.some((side) => now[side] > wish[side] + ROUNDING);
  return (
    !isTooLarge &&
    SIDES.some((side) => now[side] >= wish[side] - ROUNDING || now[side] > wanted[side])
  );
}

export const isSame = (one: Size, other: Size, tolerance = ROUNDING) =>
  SIDES.every((side) => Math.abs(one[side] - other[side]) <= tolerance);

/** The desktop draws a title bar above the window, which the engine doesn't count. */
export const TITLE_BAR_HEIGHT = 40;

const SIDES = ['width', 'height'] as const;

/** A window has whole pixels on the display, and whole ones to its page. */
const ROUNDING = 3;
