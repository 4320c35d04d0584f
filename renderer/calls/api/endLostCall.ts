import { wait, withinTime } from '../../core/helpers';
import { apiClient, asRecord, asRecords } from '../../core/net';
import { callService } from './callService';

/** Nothing rings for longer. */
const LONGEST_RINGING_MS = 90_000;
const PAUSE_MS = 1500;
const BRIEFLY = { timeout: 3000, retry: false } as const;
const LONGEST_WAIT_MS = 5000;

/**
 * Hangs up this person's own call to somebody whose id never arrived: it would ring on for nobody. Asks
 * until the service has answered, or the call isn't lost any more, since the person calls anew. Answers
 * whether there was one.
 */
export async function endLostCall(calleeId: string, isLost = () => true): Promise<boolean> {
  const giveUpAt = performance.now() + LONGEST_RINGING_MS;
  while (isLost() && performance.now() < giveUpAt) {
    const { success, data } = await apiClient.get('/calls/history?limit=5', BRIEFLY);
    if (!isLost()) return false;
    if (success) {
      const call = asRecords(asRecord(data).calls).find((one) => ringsAt(calleeId, one));
      if (!call) return false;
      const callSessionId = String(call.id);
      if ((await callService.endCall({ callSessionId, otherUserId: calleeId })).success)
        return true;
    }
    await wait(PAUSE_MS);
  }
  return false;
}

function ringsAt(calleeId: string, call: Record<string, unknown>): boolean {
  const isOwn = call.outgoing === true && call.status === 'ringing';
  return isOwn && asRecord(call.with).id === calleeId;
}

/** For who waits to read that the call has failed. Where the service can't be asked, the look goes on. */
export async function endLostCallBriefly(calleeId: string, isLost: () => boolean): Promise<void> {
  await withinTime(endLostCall(calleeId, isLost), LONGEST_WAIT_MS).catch(() => {});
}
