/*
 * Checks when the hook declares the spoken language and when it reports a failure, with fake
 * timers and a mocked declare function that succeeds unless a test says otherwise. Each test
 * renders the hook with the shared props, changes some of them, and looks at the calls made so far
 * or at the failure flag.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MeetingsAdapter } from '../../core/meetings';
import { renderHook } from '../../core/testing';
import { useDeclareSpokenLanguage } from './useDeclareSpokenLanguage';

const declare = vi.fn<MeetingsAdapter['declareLanguage']>();
const spoken = {
  meetingId: 'm1',
  language: 'fr',
  voice: 'female',
  isTranslating: true,
  reconnections: 0,
  declare,
};
const told = () => declare.mock.calls.map(([, language, voice]) => `${language} ${voice}`);
const pass = (ms: number) => act(async () => void (await vi.advanceTimersByTimeAsync(ms)));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  declare.mockReset().mockResolvedValue({ success: true });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('tells the translator what the person speaks, and again whenever it may not know', async () => {
  const hook = await renderHook(useDeclareSpokenLanguage, spoken);
  // A new object with the same values declares nothing, because the effect depends on the single
  // fields.
  await hook.rerender({ ...spoken });
  expect(told()).toEqual(['fr female']);
  await hook.rerender({ ...spoken, isTranslating: false });
  // Switching translation off tells nothing; switching it on again makes the second call.
  await hook.rerender(spoken);
  await hook.rerender({ ...spoken, reconnections: 1 });
  await hook.rerender({ ...spoken, reconnections: 1, voice: 'male' });
  expect(told()).toEqual(['fr female', 'fr female', 'fr female', 'fr male']);
  await hook.unmount();
});

it('repeats what was not heard, and says so until it is, or nobody is translated', async () => {
  declare.mockResolvedValue({ success: false, error: 'DECLARE_FAILED' });
  const hook = await renderHook(useDeclareSpokenLanguage, spoken);
  expect(hook.shown.current.failed).toBe(true);
  await hook.rerender({ ...spoken, isTranslating: false });
  expect(hook.shown.current.failed).toBe(false);
  await hook.rerender(spoken);
  expect(hook.shown.current.failed).toBe(true);
  declare.mockResolvedValue({ success: true });
  // One repeat interval: two calls were refused, and this third one succeeds.
  await pass(15_000);
  expect([hook.shown.current.failed, told()]).toEqual([false, Array(3).fill('fr female')]);
  // Four more intervals without a call show that success ends the loop.
  await pass(60_000);
  expect(declare).toHaveBeenCalledTimes(3);

  // This refusal is repeated like others, but is not shown as a failure.
  declare.mockResolvedValue({ success: false, error: 'IN_LOBBY' });
  await hook.rerender({ ...spoken, language: 'de' });
  expect(hook.shown.current.failed).toBe(false);
  await hook.unmount();
});
