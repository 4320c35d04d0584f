import type { WheelEvent } from 'react';

/** In pixels. A wheel's notch is never less, whatever the size of the screen's points. */
const NOTCH = 50;
/** Two fingers that part tell less for the same way. */
const PINCHED_NOTCH = 7;

/**
 * By how many steps a wheel zooms in, or out when it is negative: one for each notch. A touchpad tells many
 * small parts of one.
 */
export function wheelSteps({ deltaY, ctrlKey }: Pick<WheelEvent, 'deltaY' | 'ctrlKey'>): number {
  const notches = -deltaY / (ctrlKey ? PINCHED_NOTCH : NOTCH);
  return Math.max(-1, Math.min(1, notches));
}
