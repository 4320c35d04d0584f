import { serviceNow } from '../../core/times';

/** Beyond it there are no dates. */
const LAST_TIME = 8_640_000_000_000_000;
const DAY_MS = 24 * 3_600_000;

/** A time that came from outside, as a number or in digits; null for what is none. */
export function readMilliseconds(value: unknown): number | null {
  const time = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof time === 'number' && time >= 0 && time <= LAST_TIME ? Math.floor(time) : null;
}

/**
 * When something was sent, by the sender's clock. That may be this one, or differ from the service's; a
 * time that is over a day ahead of both says nothing, and would keep its message below all later ones.
 */
export function readSentTime(value: unknown): number | null {
  const time = readMilliseconds(value);
  return time !== null && time <= Math.max(Date.now(), serviceNow()) + DAY_MS ? time : null;
}
