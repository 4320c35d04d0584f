import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ageOfMessage, learnServiceClock, serviceNow } from './serviceClock';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;
/** What a clock that goes right shows. */
const NOW = Date.UTC(2027, 0, 5, 12);

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
});

afterEach(() => {
  vi.setSystemTime(NOW);
  learnServiceClock(NOW);
  vi.useRealTimers();
});

const setClockOff = (ms: number) => vi.setSystemTime(NOW + ms);

it.each([
  ['right', 0],
  ['5 minutes ahead', 5 * MINUTE_MS],
  ['5 minutes behind', -5 * MINUTE_MS],
  ['2 days ahead', 2 * DAY_MS],
  ['2 days behind', -2 * DAY_MS],
])('tells the time of the service, and how old messages are, with a clock %s', (_case, offMs) => {
  setClockOff(offMs);
  learnServiceClock(NOW);
  expect(serviceNow()).toBe(NOW);
  vi.advanceTimersByTime(MINUTE_MS);
  expect(serviceNow()).toBe(NOW + MINUTE_MS);
  // One sent from here, one from a device whose clock goes right.
  expect([ageOfMessage(NOW + offMs), ageOfMessage(NOW)]).toEqual([MINUTE_MS, MINUTE_MS]);

  setClockOff(MINUTE_MS);
  learnServiceClock(NOW + MINUTE_MS);
  expect(serviceNow()).toBe(NOW + MINUTE_MS);
});

it('is known to the next window before that has asked anything', async () => {
  setClockOff(DAY_MS);
  learnServiceClock(NOW);
  vi.resetModules();
  const next = await import('./serviceClock');
  expect(next.serviceNow()).toBe(NOW);
});

it('takes clocks for equal as long as an answer can tell no difference', () => {
  learnServiceClock(NOW - 1900);
  expect(serviceNow()).toBe(NOW);
  // The computer slept between the question and its answer.
  vi.advanceTimersByTime(9 * 60 * MINUTE_MS);
  learnServiceClock(NOW + 50, NOW);
  expect(serviceNow()).toBe(Date.now());
});

it.each([Number.NaN, 1999, NOW / 1000])('learns nothing from %d, which is no time', (time) => {
  setClockOff(DAY_MS);
  learnServiceClock(NOW);
  learnServiceClock(time);
  expect(serviceNow()).toBe(NOW);
});
