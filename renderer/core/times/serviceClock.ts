import { storage } from '../storage';

/** For the windows that open next, and for a start without a network. */
const LEAD_KEY = 'tavio.serviceClockLead';
/** Answers tell whole seconds and take a moment to arrive: clocks that differ less than this agree. */
export const SAME_CLOCK_MS = 5000;
/** No certificate would hold for a clock that is further off: what tells such a time means something else. */
const MAX_LEAD_MS = 365 * 24 * 3_600_000;

/** How far the service's clock is ahead of this computer's, in milliseconds. */
let leadMs = Number(storage.getItem(LEAD_KEY)) || 0;

/**
 * Takes the time from an answer that has just come. It was written at some moment since the question,
 * maybe before this computer slept for a night.
 */
export function learnServiceClock(serviceTime: number, askedAt = Date.now()): void {
  const least = serviceTime - Date.now();
  const most = serviceTime - askedAt;
  const isKnown = leadMs >= least - SAME_CLOCK_MS && leadMs <= most + SAME_CLOCK_MS;
  if (isKnown || !(Math.abs(least) <= MAX_LEAD_MS)) return;
  leadMs = Math.abs(least) <= SAME_CLOCK_MS ? 0 : least;
  storage.setItem(LEAD_KEY, String(leadMs));
}

/** What the service's clock shows when this computer's shows a time. */
function toServiceTime(time: number): number {
  return time + leadMs;
}

/** For all that is compared with a time from the service: this computer's clock may be days off. */
export function serviceNow(): number {
  return toServiceTime(Date.now());
}

/**
 * How long ago a message was sent, whose time may be that of this computer or that of a clock that goes
 * right: what is still to come by one of them was told by the other.
 */
export function ageOfMessage(sentAt: number, now = Date.now()): number {
  const ages = [now - sentAt, toServiceTime(now) - sentAt];
  const possible = ages.filter((age) => age >= 0);
  return possible.length > 0 ? Math.min(...possible) : Math.max(...ages);
}
