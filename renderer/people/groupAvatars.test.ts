import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { signInAs } from '../core/testing';
import { uploadGroupAvatar } from './groupAvatars';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  signInAs('ana');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('gives up on a service that says nothing for a minute', async () => {
  vi.stubGlobal(
    'fetch',
    (_address: string, { signal }: { signal: AbortSignal }) =>
      new Promise((_resolve, reject) => {
        signal.addEventListener('abort', () => reject(signal.reason));
      }),
  );
  const ended = vi.fn();
  const upload = uploadGroupAvatar('g1', new File(['x'], 'a.jpg')).finally(ended);
  await vi.advanceTimersByTimeAsync(59_999);
  expect(ended).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(await upload).toEqual({ success: false, error: 'The request timed out' });
});
