import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { copyToClipboard } from './copyToClipboard';

const host = globalThis as { desktopApi?: unknown };
const selected: string[] = [];

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  selected.length = 0;
  document.execCommand = () => {
    selected.push(document.querySelector('textarea')?.value ?? '');
    return true;
  };
});
afterEach(() => {
  host.desktopApi = undefined;
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('takes the first way to the clipboard that works', async () => {
  const writeText = vi.fn(async () => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  host.desktopApi = { writeClipboard: async () => false };
  expect(await copyToClipboard('uno')).toBe(false);
  expect(writeText).not.toHaveBeenCalled();

  host.desktopApi = { writeClipboard: () => Promise.reject(new Error('No window')) };
  expect(await copyToClipboard('dos')).toBe(true);
  expect(writeText).toHaveBeenCalledWith('dos');

  host.desktopApi = undefined;
  writeText.mockRejectedValue(new Error('Not allowed'));
  expect(await copyToClipboard('tres')).toBe(true);
  expect(selected).toEqual(['tres']);
  expect(document.querySelector('textarea')).toBeNull();
});
