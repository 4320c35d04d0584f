import { wait, withinTime } from '../../core/helpers';
import { apiClient, asRecord, asRecords } from '../../core/net';
import { SAME_CLOCK_MS } from '../../core/times';
import { callService } from './callService';
import { groupCallService } from './groupCallService';

/** Nothing rings for longer. */
const LONGEST_RINGING_MS = 90_000;
const PAUSE_MS = 1500;
const BRIEFLY = { timeout: 3000, retry: false } as const;
const LONGEST_WAIT_MS = 5000;

type ListedCall = Record<string, unknown>;

/** A request for a call that was left without an answer, by the service's clock. */
export interface LostRequest {
  sentAt: number;
  /** Or was given up, if that was sooner. */
  failedAt: number;
}

/**
 * Hangs up this person's own call to somebody whose id never arrived: it would ring on for nobody, or whoever
 * has answered would wait. Asks until the service has answered, or the call isn't lost any more, since the
 * person calls anew. Answers whether there was one.
 */
export function endLostCall(
  calleeId: string,
  request: LostRequest,
  isLost = () => true,
): Promise<boolean> {
  return endLost(
    ({ status, with: callee }) =>
      (status === 'ringing' || status === 'active') && asRecord(callee).id === calleeId,
    (callSessionId) => callService.endCall({ callSessionId, otherUserId: calleeId }),
    request,
    isLost,
  );
}

/** The same for the call of a group. Whoever has joined it by now would wait there for nobody. */
export function endLostGroupCall(
  groupId: string,
  request: LostRequest,
  isLost = () => true,
): Promise<boolean> {
  return endLost(
    ({ status, group_id }) => status !== 'ended' && group_id === groupId,
    (callSessionId) => groupCallService.leaveGroupCall({ callSessionId }),
    request,
    isLost,
  );
}

/** For who waits to read that the call has failed. Where the service can't be asked, the look goes on. */
export async function waitForLook(look: Promise<boolean>): Promise<void> {
  await withinTime(look, LONGEST_WAIT_MS).catch(() => {});
}

async function endLost(
  isMeant: (call: ListedCall) => boolean,
  end: (callSessionId: string) => Promise<{ success: boolean }>,
  request: LostRequest,
  isLost: () => boolean,
): Promise<boolean> {
  const giveUpAt = performance.now() + LONGEST_RINGING_MS;
  while (isLost() && performance.now() < giveUpAt) {
    const { success, data } = await apiClient.get('/calls/history?limit=5', BRIEFLY);
    if (!isLost()) return false;
    if (success) {
      const call = asRecords(asRecord(data).calls).find(
        (one) => one.outgoing === true && isOf(request, one) && isMeant(one),
      );
      if (!call) return false;
      if ((await end(String(call.id))).success) return true;
    }
    await wait(PAUSE_MS);
  }
  return false;
}

/** Another one goes on at another device: people take their phone at once where a call fails. */
function isOf({ sentAt, failedAt }: LostRequest, { created_at }: ListedCall): boolean {
  const createdAt = Date.parse(String(created_at));
  return createdAt > sentAt - SAME_CLOCK_MS && createdAt < failedAt + SAME_CLOCK_MS;
}

/** The id of the call that this person has placed to somebody, and that rings or goes on. */
export async function findPlacedCall(calleeId: string): Promise<string | null> {
  const call = asRecords(await callService.getCallHistory(5)).find(
    ({ outgoing, status, with: callee }) =>
      outgoing === true &&
      (status === 'ringing' || status === 'active') &&
      asRecord(callee).id === calleeId,
  );
  return call ? String(call.id) : null;
}
