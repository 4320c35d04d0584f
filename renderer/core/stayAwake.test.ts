import { afterEach, expect, it, vi } from 'vitest';
import { stayAwake } from './stayAwake';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('keeps the display of a browser on for as long as anything wants it, also after another tab', async () => {
  const release = vi.fn(async () => {});
  const request = vi.fn(async () => ({ release }));
  vi.stubGlobal('navigator', { wakeLock: { request } });
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(false);
  const look = (isHidden: boolean) => {
    hidden.mockReturnValue(isHidden);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  const ends = [stayAwake(), stayAwake()];
  expect(request).toHaveBeenCalledExactlyOnceWith('screen');
  look(true);
  expect(request).toHaveBeenCalledOnce();
  look(false);
  expect(request).toHaveBeenCalledTimes(2);

  ends[0]?.();
  await vi.waitFor(() => expect(release).not.toHaveBeenCalled());
  ends[1]?.();
  await vi.waitFor(() => expect(release).toHaveBeenCalledOnce());
  look(false);
  expect(request).toHaveBeenCalledTimes(2);
});
