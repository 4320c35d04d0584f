import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { markTokenRestored } from '../../core/session';
import { fakeService, type Reply, signInAs } from '../../core/testing';
import type { CallAnswer } from './callService';
import type { LostRequest } from './endLostCall';
import { type CallOrder, placeCall } from './placeCall';

type Placed = { id: string };

const IN_THE_WAY = { success: false, error: 'already have an active call', status: 409 } as const;
const REFUSED = { success: false, error: 'CALL_NOT_ALLOWED', status: 403 } as const;
const LOST = { success: false, error: 'Failed to fetch', status: 0 } as const;
const PLACED = { success: true, data: { id: 's1' } } as const;

let outcome: ReturnType<CallOrder<Placed>['outcome']>;
let ended: string[];
let looked: LostRequest[];
let hasNewCall: boolean;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  markTokenRestored();
  signInAs('ana');
  outcome = 'awaited';
  ended = [];
  looked = [];
  hasNewCall = false;
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** With these answers of the service, one for each time that it is asked; `meanwhile` comes before each. */
function place(answers: CallAnswer<Placed>[], meanwhile: () => unknown = () => {}) {
  const request = vi.fn(async () => {
    await meanwhile();
    return answers.shift() ?? REFUSED;
  });
  const placed = placeCall<Placed>({
    calleeId: 'ben',
    request,
    outcome: () => outcome,
    end: async ({ id }) => ended.push(id),
    async endLost(request, isLost) {
      if (isLost()) looked.push(request);
      return false;
    },
    hasNewCall: () => hasNewCall,
  });
  return { request, placed };
}

it.each<[string, Reply]>([
  ['an answer', {}],
  ['none', 'no answer'],
])('ends an old call that is in the way, and asks once more after %s', async (_what, reply) => {
  const service = fakeService();
  service.replies['POST /calls/end-active'] = reply;
  expect(await place([IN_THE_WAY, PLACED]).placed).toEqual({ id: 's1' });
  await expect(place([IN_THE_WAY, IN_THE_WAY]).placed).rejects.toThrow('active call');
  expect(service.count('POST /calls/end-active')).toBe(2);
});

it('rings at nobody any more who was given up while an old call was being ended', async () => {
  fakeService().replies['POST /calls/end-active'] = () => {
    outcome = 'given up';
    return {};
  };
  const { placed, request } = place([IN_THE_WAY, PLACED]);
  expect(await placed).toBeNull();
  expect(request).toHaveBeenCalledOnce();
});

it('ends no other call for one that was given up before the service refused it', async () => {
  const service = fakeService();
  const { placed, request } = place([IN_THE_WAY, PLACED], () => {
    outcome = 'given up';
  });
  expect(await placed).toBeNull();
  expect([service.requests, request.mock.calls.length]).toEqual([[], 1]);
});

it.each([
  ['given up', ['s1']],
  // The other side was quicker than the service, and may have hung up again by now.
  ['answered', []],
] as const)('hangs up what comes about once it is %s: %j', async (then, expected) => {
  const { placed } = place([PLACED], () => {
    outcome = then;
  });
  expect([await placed, ended]).toEqual([null, expected]);
});

it('looks for a call whose answer got lost, unless the person calls anew', async () => {
  await expect(place([LOST]).placed).rejects.toThrow(LOST.error);
  expect(looked).toHaveLength(1);
  await expect(place([REFUSED]).placed).rejects.toThrow(REFUSED.error);
  expect(looked).toHaveLength(1);
  outcome = 'given up';
  expect(await place([LOST]).placed).toBeNull();
  hasNewCall = true;
  expect(await place([LOST]).placed).toBeNull();
  expect(looked).toHaveLength(2);
});

it('takes no call for a lost one that was placed while this computer slept', async () => {
  vi.useFakeTimers({ now: 0 });
  const { placed } = place([LOST], () => vi.setSystemTime(3_600_000));
  await expect(placed).rejects.toThrow(LOST.error);
  expect(looked).toEqual([{ sentAt: 0, failedAt: 0 }]);
});

it('takes no call for a lost one that was placed once it was given up on a dead line', async () => {
  vi.useFakeTimers({ now: 0 });
  const { placed } = place([LOST], async () => {
    await vi.advanceTimersByTimeAsync(4000);
    outcome = 'given up';
    await vi.advanceTimersByTimeAsync(11_000);
  });
  expect(await placed).toBeNull();
  expect(looked).toEqual([{ sentAt: 0, failedAt: 4500 }]);
});

it('takes back what the desktop says of a call of theirs that was missed', async () => {
  const cerrarLosAvisos = vi.fn(async () => ({ success: true }));
  vi.stubGlobal('desktopApi', { cerrarLosAvisos });
  await place([PLACED]).placed;
  expect(cerrarLosAvisos).toHaveBeenCalledWith('call of ben');
});
