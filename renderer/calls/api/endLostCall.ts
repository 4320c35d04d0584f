import { wait, withinTime } from '../../core/helpers';
import { apiClient, asRecord, asRecords } from '../../core/net';
import { callService } from './callService';
import { groupCallService } from './groupCallService';

/** Nothing rings for longer. */
const LONGEST_RINGING_MS = 90_000;
/** The service's clock is known no better. */
const CLOCK_ERROR_MS = 10_000;
const PAUSE_MS = 1500;
const BRIEFLY = { timeout: 3000, retry: false } as const;
const LONGEST_WAIT_MS = 5000;

type ListedCall = Record<string, unknown>;

/**
 * Hangs up this person's own call to somebody whose id never arrived: it would ring on for nobody. Asks
 * until the service has answered, or the call isn't lost any more, since the person calls anew. Answers
 * whether there was one. With the service's time of the press also one that was answered since: an older
 * one may go on at another device.
 */
export function endLostCall(
  calleeId: string,
  isLost = () => true,
  placedAt = Number.POSITIVE_INFINITY,
): Promise<boolean> {
  return endLost(
    ({ status, created_at, with: callee }) => {
      const isNew = Date.parse(String(created_at)) > placedAt - CLOCK_ERROR_MS;
      const isOpen = status === 'ringing' || (status === 'active' && isNew);
      return isOpen && asRecord(callee).id === calleeId;
    },
    (callSessionId) => callService.endCall({ callSessionId, otherUserId: calleeId }),
    isLost,
  );
}

/** The same for the call of a group. Whoever has joined it by now would wait there for nobody. */
export function endLostGroupCall(groupId: string, isLost = () => true): Promise<boolean> {
  return endLost(
    ({ status, group_id }) => status !== 'ended' && group_id === groupId,
    (callSessionId) => groupCallService.leaveGroupCall({ callSessionId }),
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
  isLost: () => boolean,
): Promise<boolean> {
  const giveUpAt = performance.now() + LONGEST_RINGING_MS;
  while (isLost() && performance.now() < giveUpAt) {
    const { success, data } = await apiClient.get('/calls/history?limit=5', BRIEFLY);
    if (!isLost()) return false;
    if (success) {
      const own = asRecords(asRecord(data).calls).filter(({ outgoing }) => outgoing === true);
      const call = own.find(isMeant);
      if (!call) return false;
      if ((await end(String(call.id))).success) return true;
    }
    await wait(PAUSE_MS);
  }
  return false;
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
