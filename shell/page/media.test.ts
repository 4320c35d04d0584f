import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Connection } from './connection';
import { guardMedia } from './media';

const SPEAKER = { kind: 'audiooutput' };
const CAMERA = { kind: 'videoinput' };
const notFound = Object.assign(new Error(), { name: 'NotFoundError' });

/** What the engine finds, and whether the shell finds it worth looking again. */
let found: object[];
const renewSound = vi.fn(async (_search: string) => false);
const open = vi.fn(async (_wishes: object) => 'stream');
let mediaDevices: { enumerateDevices(): unknown; getUserMedia(wishes: object): unknown };

beforeEach(() => {
  found = [CAMERA];
  class MediaDevices {
    enumerateDevices = async () => found;
    getUserMedia = open;
  }
  const engine = new MediaDevices();
  vi.stubGlobal('MediaDevices', MediaDevices);
  vi.stubGlobal('navigator', { mediaDevices: engine });
  const askShell = async (name: string, value: string) =>
    name === 'permission' || renewSound(value);
  guardMedia({ askShell, onShell() {} } as unknown as Connection);
  mediaDevices = MediaDevices.prototype;
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.resetAllMocks();
});

it('has the sound renewed where there is none at all, and gives up in the end', async () => {
  renewSound.mockResolvedValueOnce(true);
  expect(await mediaDevices.enumerateDevices()).toEqual([CAMERA]);
  expect(renewSound.mock.calls).toEqual([['list'], ['again']]);
  renewSound.mockImplementationOnce(async () => {
    found = [SPEAKER];
    return true;
  });
  expect(await mediaDevices.enumerateDevices()).toEqual([SPEAKER]);
  expect(renewSound).toHaveBeenCalledTimes(3);
});

it('opens a microphone once more that was found only then, and asks for no sound for a camera', async () => {
  open.mockRejectedValueOnce(notFound);
  expect(await mediaDevices.getUserMedia({ audio: true })).toBe('stream');
  expect(renewSound).toHaveBeenCalledExactlyOnceWith('microphone');
  open.mockRejectedValue(notFound);
  await expect(mediaDevices.getUserMedia({ audio: true })).rejects.toBe(notFound);
  expect(open).toHaveBeenCalledTimes(4);
  await expect(mediaDevices.getUserMedia({ video: true })).rejects.toBe(notFound);
  expect([open.mock.calls.length, renewSound.mock.calls.length]).toEqual([5, 2]);
});
