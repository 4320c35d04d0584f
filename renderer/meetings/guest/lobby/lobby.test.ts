import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { messagingSocketService } from '../../../core/sockets';
import type { GuestCallResult } from '../api';
import { classifyPoll, pollForAdmission } from './admissionPolling';
import { LobbySocketSession } from './LobbySocketSession';

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const refusal = (error: string, status?: number) => ({ success: false, error, status });

it.each([
  [
    { success: true, data: { room_name: 'r' } },
    { kind: 'admitted', raw: { room_name: 'r' } },
  ],
  [refusal('IN_LOBBY', 403), { kind: 'waiting' }],
  [refusal('DENIED', 403), { kind: 'denied' }],
  [refusal('TOKEN_EXPIRED', 401), { kind: 'strange' }],
  [refusal('NOT_FOUND', 404), { kind: 'ended' }],
  [refusal('HTTP_500', 500), { kind: 'unknown', error: 'HTTP_500' }],
])('takes the answer %j for %j', (answer, verdict) => {
  expect(classifyPoll(answer)).toEqual(verdict);
});

describe('asking for admission', () => {
  const needs = { onAnswer: vi.fn(), onStruggling: vi.fn(), intervalMs: 5000 };
  beforeEach(() => void vi.clearAllMocks());

  it('goes on until the answer is final, one question at a time', async () => {
    let answer = (_result: GuestCallResult<unknown>) => {};
    const ask = vi.fn(() => new Promise<GuestCallResult<unknown>>((done) => (answer = done)));
    const polling = pollForAdmission({ ...needs, ask });
    void polling.pollNow();
    expect(ask).toHaveBeenCalledTimes(1);
    answer(refusal('IN_LOBBY', 409));
    await vi.advanceTimersByTimeAsync(5000);
    expect(ask).toHaveBeenCalledTimes(2);
    answer(refusal('DENIED', 403));
    await vi.advanceTimersByTimeAsync(60_000);
    expect(ask).toHaveBeenCalledTimes(2);
    expect(needs.onAnswer.mock.calls).toEqual([[{ kind: 'waiting' }], [{ kind: 'denied' }]]);
  });

  it('reports once that many answers in a row said nothing', async () => {
    const answers = ['x', 'IN_LOBBY', ...Array(9).fill('SERVER_TIMEOUT')];
    const ask = vi.fn(async () => refusal(answers[ask.mock.calls.length - 1] ?? 'IN_LOBBY'));
    const polling = pollForAdmission({ ...needs, ask });
    await vi.advanceTimersByTimeAsync(6 * 5000);
    expect(needs.onStruggling).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(4 * 5000);
    expect(needs.onStruggling.mock.calls).toEqual([['SERVER_TIMEOUT']]);
    polling.stop();
    expect(vi.getTimerCount()).toBe(0);
  });
});

it('tries again and again to reach the service, with longer and longer waits', async () => {
  const connect = vi.spyOn(messagingSocketService, 'connect').mockRejectedValue(new Error('no'));
  const disconnect = vi.spyOn(messagingSocketService, 'disconnect').mockReturnValue();
  const handler = vi.fn();
  const handlers = { onAdmitted: handler, onDenied: handler, onConnectionChange: vi.fn() };
  const session = LobbySocketSession('pass', {
    ...handlers,
    onMeetingUpdated: handler,
    onMeetingEnded: handler,
  });
  let count = 1;
  const triesAgainAfter = async (delayMs: number) => {
    await vi.advanceTimersByTimeAsync(delayMs - 1);
    expect(connect).toHaveBeenCalledTimes(count);
    await vi.advanceTimersByTimeAsync(1);
    count += 1;
    expect(connect).toHaveBeenCalledTimes(count);
  };
  for (const seconds of [1, 2, 4, 8, 15, 15]) await triesAgainAfter(seconds * 1000);
  session.retryNow();
  count += 1;
  await triesAgainAfter(1000);
  session.close();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(connect).toHaveBeenCalledTimes(count);
  expect(disconnect).toHaveBeenCalledOnce();
});
