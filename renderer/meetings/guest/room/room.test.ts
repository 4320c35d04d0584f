import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderHook } from '../../../core/testing';
import { usePassState } from '../api';

const MINUTE = 60_000;

afterEach(() => void vi.useRealTimers());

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
