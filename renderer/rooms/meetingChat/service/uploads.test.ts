import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AuthStore } from '../../../core/session';
import { messagingSocketService } from '../../../core/sockets';
import type { AttachResult } from './records';
import { areFilesUnderWay, sendInTurn, whenFilesAreSent } from './uploads';

const FILES = ['a.pdf', 'b.pdf'].map((name) => new File(['%PDF'], name));
const BROKEN: AttachResult = { ok: false, refusal: 'failed', isBreak: true };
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
  const send = vi.fn(async (file: File) => (isConnected() ? arrived(file) : BROKEN));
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
  await vi.advanceTimersByTimeAsync(62_000);
  expect(await areSent).toBe(false);
});

it.each([
  ['a break that only the upload has noticed yet', BROKEN, 2, true],
  ['a refusal', { ok: false, refusal: 'failed' } as const, 1, false],
])(
  'tries again after a break, and not after a refusal: %s',
  async (_name, first, tries, isSent) => {
    vi.spyOn(messagingSocketService, 'isConnected').mockReturnValue(true);
    const send = vi.fn(async (file: File) => arrived(file)).mockResolvedValueOnce(first as never);
    const results = sendInTurn(FILES.slice(1), send);
    await vi.advanceTimersByTimeAsync(2000);
    expect([(await results)[0]?.ok, send.mock.calls.length]).toEqual([isSent, tries]);
  },
);

it('sends nothing more once somebody else has signed in', async () => {
  AuthStore.setState({ user: { id: 'ana' } as never });
  vi.spyOn(messagingSocketService, 'isConnected').mockReturnValue(false);
  const send = vi.fn(async () => BROKEN);
  const results = sendInTurn(FILES, send);
  await vi.advanceTimersByTimeAsync(2000);
  AuthStore.setState({ user: { id: 'bea' } as never });
  comeBack();
  expect(await results).toEqual([BROKEN]);
  expect(send).toHaveBeenCalledOnce();
  AuthStore.setState({ user: null });
});
