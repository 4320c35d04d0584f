import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { messagingSocketService } from '../../../core/sockets';
import type { AttachResult } from './records';
import { areFilesUnderWay, sendInTurn, whenFilesAreSent } from './uploads';

const FILES = ['a.pdf', 'b.pdf'].map((name) => new File(['%PDF'], name));
const FAILED: AttachResult = { ok: false, refusal: 'failed' };
const arrived = ({ name }: File): AttachResult => ({
  ok: true,
  attachment: { fileId: name, name, size: 4, mimeType: '' },
});
let comeBack = () => {};

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    if (event === 'connect') comeBack = listener as () => void;
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('goes on with each file when the line is back, and gives up after a minute without one', async () => {
  const isConnected = vi.spyOn(messagingSocketService, 'isConnected').mockReturnValue(false);
  const send = vi.fn(async (file: File) => (isConnected() ? arrived(file) : FAILED));
  const results = sendInTurn(FILES, send);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(areFilesUnderWay()).toBe(true);
  isConnected.mockReturnValue(true);
  comeBack();
  expect((await results).map(({ ok }) => ok)).toEqual([true, true]);
  expect(areFilesUnderWay()).toBe(false);

  isConnected.mockReturnValue(false);
  void sendInTurn(FILES.slice(1), send);
  const areSent = whenFilesAreSent();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await areSent).toBe(false);
});
