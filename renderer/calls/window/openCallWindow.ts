import type { CallWindowRecord } from '../../../bridge';
import { videoCallService } from '../api';
import { callStore, isSameSession } from '../oneToOne/callStore';
import { openOnceFree } from './callWindowPlace';

/**
 * Rejects when the window does not open. There is one at most: while it shows another call, the new
 * one is ended, or the person at its other side would wait alone.
 */
export async function openCallWindow(record: CallWindowRecord): Promise<void> {
  const answer = await openOnceFree(record);
  if (!answer.success) {
    // One that was answered can go on in the main window.
    if (record.callDirection === 'outgoing') await endPlacedCall(record);
    throw new Error(answer.error);
  }
  if (answer.alreadyOpen) await endPlacedCall(record);
}

/** Of a call that its own window would have placed there is nothing to end. */
async function endPlacedCall({ callSessionId }: CallWindowRecord): Promise<void> {
  if (!callSessionId) return;
  const { callSessionId: ownCall, endCall } = callStore.getState();
  if (isSameSession(ownCall, callSessionId)) await endCall();
  else await videoCallService.endVideoCall(callSessionId);
}
