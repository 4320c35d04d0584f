import { MINUTES_PER_DAY } from '../../dates';

/** What a drag makes of the minutes of a day. */

export const SNAP_MINUTES = 15;
const MIN_DRAG_DURATION_MINUTES = 15;

export interface MinuteRange {
  startMinute: number;
  durationMinutes: number;
}

function snapMinutes(minute: number): number {
  return Math.round(minute / SNAP_MINUTES) * SNAP_MINUTES;
}

/** Keeps the whole meeting inside the day. */
export function clampStartMinute(minute: number, durationMinutes: number): number {
  return clamp(snapMinutes(minute), 0, MINUTES_PER_DAY - durationMinutes);
}

export function clampDurationMinutes(startMinute: number, endMinute: number): number {
  const earliest = startMinute + MIN_DRAG_DURATION_MINUTES;
  return clamp(snapMinutes(endMinute), earliest, MINUTES_PER_DAY) - startMinute;
}

/** Between the press and the pointer, whichever comes first. */
export function drawnRange(anchorMinute: number, pointerMinute: number): MinuteRange {
  const [anchor, pointer] = [snapMinutes(anchorMinute), snapMinutes(pointerMinute)];
  const durationMinutes = Math.max(Math.abs(pointer - anchor), MIN_DRAG_DURATION_MINUTES);
  const latest = MINUTES_PER_DAY - durationMinutes;
  return { startMinute: clamp(Math.min(anchor, pointer), 0, latest), durationMinutes };
}

export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most));
}
