/*
 * Runs the hook against simulated focus and fake timers, and checks when it marks conversation c1
 * as read. Short looks mustn't add up, and nothing may be marked after unmounting.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { keepInFront, renderHook } from '../../core/testing';
import { useMarkReadOnFocus } from './useMarkReadOnFocus';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('reads what came meanwhile once the window has been in front for a second without a break', async () => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const markRead = vi.fn(async () => {});
  const { unmount } = await renderHook(() => useMarkReadOnFocus('c1', markRead), undefined);
  for (const _program of ['one', 'another']) {
    await keepInFront(true, 700);
    await keepInFront(false, 100);
  }
  await keepInFront(false, 5000);
  expect(markRead).not.toHaveBeenCalled();

  // 700 and 400 make 1100 ms in front without a break, so being told of the focus again must not
  // start the second anew.
  await keepInFront(true, 700);
  // Told twice, as where the window was minimised.
  await keepInFront(true, 400);
  expect(markRead).toHaveBeenCalledExactlyOnceWith('c1');
  await keepInFront(false, 100);
  await keepInFront(true, 500);
  await unmount();
  await keepInFront(true, 5000);
  expect(markRead).toHaveBeenCalledOnce();
});
