import { afterEach, expect, it, vi } from 'vitest';
import { callSocketService } from '../../core/sockets';
import { renderHook } from '../../core/testing';
import { useSpeakingEmitter } from './useSpeakingEmitter';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('tells soon that somebody is silent, also while others go on speaking', async () => {
  vi.useFakeTimers();
  const emit = vi.spyOn(callSocketService, 'emitUserSpeaking').mockReturnValue();
  const { shown, unmount } = await renderHook(useSpeakingEmitter, 's1');
  const told = () => emit.mock.calls.map(([{ is_speaking }]) => is_speaking);
  shown.current(true);
  for (let times = 0; times < 3; times += 1) {
    shown.current(false);
    vi.advanceTimersByTime(300);
  }
  expect(told()).toEqual([true, false]);

  shown.current(true);
  shown.current(false);
  vi.advanceTimersByTime(700);
  // A short pause is none.
  shown.current(true);
  vi.advanceTimersByTime(1000);
  expect(told()).toEqual([true, false, true, true]);
  await unmount();
});
