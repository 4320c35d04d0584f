import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { learnServiceClock, serviceNow } from '../times';
import { watchServiceClock } from './serviceClockWatch';

const HOUR_MS = 3_600_000;
const NOW = Date.UTC(2027, 0, 5, 12);

let stopWatching: () => void;
const fetched = vi.fn<typeof fetch>();

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  // The clock of this computer is two hours behind.
  vi.useFakeTimers({ now: NOW - 2 * HOUR_MS });
  learnServiceClock(NOW);
  const startedAt = performance.now();
  fetched.mockReset().mockImplementation(async () => {
    const date = new Date(NOW + performance.now() - startedAt).toUTCString();
    return Response.json({}, { headers: { Date: date } });
  });
  vi.stubGlobal('fetch', fetched);
  stopWatching = watchServiceClock();
});

afterEach(() => {
  stopWatching();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

it('knows the time of the service again soon after the clock of this computer was set', async () => {
  await vi.advanceTimersByTimeAsync(10_000);
  expect(fetched).not.toHaveBeenCalled();
  vi.setSystemTime(NOW + 10_000);
  expect(serviceNow()).toBe(NOW + 10_000 + 2 * HOUR_MS);
  await vi.advanceTimersByTimeAsync(2000);
  expect(serviceNow()).toBe(NOW + 12_000);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(fetched).toHaveBeenCalledOnce();
});

it('asks until there is an answer', async () => {
  fetched.mockRejectedValueOnce(new TypeError('Failed to fetch'));
  vi.setSystemTime(NOW);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(fetched).toHaveBeenCalledTimes(2);
  expect(serviceNow()).toBe(NOW + 20_000);
});
