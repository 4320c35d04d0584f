import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { fakeService, renderHook } from '../../../core/testing';
import { usePassState } from '../api';
import { useDeclareLanguage } from './useDeclareLanguage';

const DECLARE = 'POST /scheduled-meetings/m1/declare-language';
const MINUTE = 60_000;

let service: ReturnType<typeof fakeService>;

beforeEach(() => {
  service = fakeService();
  vi.spyOn(console, 'warn').mockReturnValue();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('tells the translator what the guest speaks, and again whenever it may not know', async () => {
  const spoken = {
    meetingId: 'm1',
    guestJwt: 'pass',
    spokenLanguage: 'fr',
    voiceGender: 'female',
    translationActive: true,
    reconnections: 0,
  };
  const refuse = (error: string) => ({ status: 409, body: { success: false, error } });
  service.replies[DECLARE] = { body: { success: true } };
  const hook = await renderHook(useDeclareLanguage, spoken);
  // A renewed pass says nothing new.
  await hook.rerender({ ...spoken, guestJwt: 'renewed' });
  expect(service.count(DECLARE)).toBe(1);
  await hook.rerender({ ...spoken, translationActive: false });
  await hook.rerender(spoken);
  expect(service.count(DECLARE)).toBe(2);

  service.replies[DECLARE] = refuse('DECLARE_FAILED');
  await hook.rerender({ ...spoken, reconnections: 1 });
  await vi.waitFor(() => expect(hook.shown.current.failed).toBe(true));
  service.replies[DECLARE] = { body: { success: true } };
  await hook.rerender({ ...spoken, reconnections: 1, guestJwt: 'renewed' });
  await vi.waitFor(() => expect(hook.shown.current.failed).toBe(false));
  service.replies[DECLARE] = refuse('IN_LOBBY');
  await hook.rerender({ ...spoken, spokenLanguage: 'de' });
  expect(hook.shown.current.failed).toBe(false);
  const bodies = service.requests.map(({ body }) => body);
  expect(bodies.at(-1)).toEqual({ language: 'de', gender: 'female' });
  await hook.unmount();
});

it('warns before a pass runs out', async () => {
  vi.useFakeTimers();
  const hook = await renderHook(usePassState, Date.now() + 6 * MINUTE);
  const wait = (ms: number) => act(async () => void (await vi.advanceTimersByTimeAsync(ms)));
  expect(hook.shown.current).toBe('ok');
  await wait(MINUTE);
  expect(hook.shown.current).toBe('expiring');
  await wait(5 * MINUTE);
  expect(hook.shown.current).toBe('expired');
  await hook.rerender(undefined);
  expect(hook.shown.current).toBe('ok');
  await hook.unmount();
});
