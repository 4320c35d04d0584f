import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SOUND_RENEWED_EVENT } from '../../../bridge';
import { ringtoneService } from './ringtoneService';

const open = vi.fn();
const enumerateDevices = vi.fn();

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices } });
  vi.stubGlobal(
    'AudioContext',
    class {
      constructor() {
        open();
      }
      close = async () => {};
    },
  );
});
afterEach(() => {
  ringtoneService.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  open.mockReset();
});

it.each([
  ['once the devices are found', 1500, () => new Promise((found) => setTimeout(found, 1500))],
  ['where they may not be asked for', 3000, () => Promise.reject(new Error('refused'))],
  ['where nobody answers', 3000, () => new Promise(() => {})],
])('rings %s', async (_when, afterMs, answer) => {
  enumerateDevices.mockImplementation(answer);
  ringtoneService.start();
  await vi.advanceTimersByTimeAsync(afterMs);
  expect(open).toHaveBeenCalledOnce();
});

it('rings for the next call only, when the first one is over before the devices are found', async () => {
  let find = () => {};
  enumerateDevices.mockImplementation(() => new Promise<void>((found) => (find = found)));
  ringtoneService.start();
  ringtoneService.stop();
  find();
  await vi.advanceTimersByTimeAsync(0);
  expect(open).not.toHaveBeenCalled();
  ringtoneService.start();
  ringtoneService.stop();
  ringtoneService.start();
  await vi.advanceTimersByTimeAsync(3000);
  expect(open).toHaveBeenCalledOnce();
});

it('rings on when the sound server starts anew meanwhile, and keeps asking for it', async () => {
  enumerateDevices.mockReset().mockResolvedValue([]);
  ringtoneService.start();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(enumerateDevices.mock.calls.length).toBeGreaterThan(1);
  expect(open).toHaveBeenCalledOnce();
  dispatchEvent(new Event(SOUND_RENEWED_EVENT));
  expect(open).toHaveBeenCalledTimes(2);
  ringtoneService.stop();
  enumerateDevices.mockClear();
  dispatchEvent(new Event(SOUND_RENEWED_EVENT));
  await vi.advanceTimersByTimeAsync(10_000);
  expect([open.mock.calls.length, enumerateDevices.mock.calls.length]).toEqual([2, 0]);
});
