/** So far a finger trembles in a tap. Beyond that the engine takes it for scrolling. */
const TREMBLE_PX = 15;

type Place = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** Whether a finger that has touched the glass at one place may still be about to tap there. */
export function isTrembling(touched: Place, now: Place): boolean {
  return Math.hypot(now.clientX - touched.clientX, now.clientY - touched.clientY) < TREMBLE_PX;
}
