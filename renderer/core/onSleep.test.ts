import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { onSleep } from './onSleep';

const MINUTE_MS = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each([
  ['sleeps', 0, 1],
  ['stands still because it is busy', MINUTE_MS, 0],
])(
  'on the desktop tells of a computer that %s: %d ms by the clock of the engine',
  async (_how, ms, told) => {
    vi.stubGlobal('desktopApi', {});
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
    const listener = vi.fn();
    const stop = onSleep(listener);
    await vi.advanceTimersByTimeAsync(2000);
    const later = performance.now() + ms;
    vi.setSystemTime(Date.now() + MINUTE_MS);
    vi.spyOn(performance, 'now').mockImplementation(() => later);
    await vi.advanceTimersByTimeAsync(1000);
    expect(listener).toHaveBeenCalledTimes(told);
    stop();
  },
);
