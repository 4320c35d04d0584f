import { desktopApi, hasDesktop } from '../../core/desktop';
import { wait } from '../../core/helpers';
import { addListeners, type CallEvents, callSocketService } from '../../core/sockets';
import { serviceNow } from '../../core/times';
import { endLostCall, videoCallService } from '../api';
import { callStore, isCalling, onCallGoesOnElsewhere } from '../oneToOne/callStore';
import { forgetShown, hasCallWindow, lastShown } from './callWindowPlace';
import { onPlacedByWindow } from './placedByWindow';

/** A slow service places a call some seconds after its window has gone. */
const LOOKS_AFTER_MS = [3000, 7000];

/** A window that ends without a word, as in a crash, leaves nobody in a call with no one. */
export function endCallWithItsWindow(): (() => void) | undefined {
  if (!hasDesktop()) return undefined;
  const forget = ({ call_session_id }: { call_session_id?: string }) => {
    const placed = lastShown()?.placed;
    if (!placed || !('callSessionId' in placed)) return;
    if (placed.callSessionId === call_session_id) placed.callSessionId = null;
  };
  const removers = [
    onCallGoesOnElsewhere(forgetShown),
    onPlacedByWindow((placed) => {
      const shown = lastShown();
      if (shown) shown.placed = placed;
    }),
    addListeners<CallEvents>(callSocketService, {
      call_rejected: forget,
      video_call_ended: forget,
    }),
    desktopApi.callWindow.onCallWindowClosed(() => {
      void endCallPlacedByWindow();
      const { callSessionId, callState, callDirection, endCall } = callStore.getState();
      // The next call may be there before the window of the last one is gone.
      if (!hasCallWindow(callSessionId)) return;
      const isOutgoing = callState === 'ringing' && callDirection === 'outgoing';
      if (isOutgoing || callState === 'connected') void endCall('user_ended');
    }),
  ];
  return () => {
    for (const remove of removers) remove();
  };
}

async function endCallPlacedByWindow(): Promise<void> {
  const shown = lastShown();
  if (shown?.record.type !== 'video' || shown.record.callSessionId) return;
  const { record, placed } = shown;
  if (placed && 'callSessionId' in placed) {
    if (placed.callSessionId) await videoCallService.endVideoCall(placed.callSessionId);
    return;
  }
  const { remoteUserId: calleeId } = record;
  if (typeof calleeId !== 'string') return;
  const request = placed?.lost ?? { sentAt: shown.openedAt, failedAt: serviceNow() };
  /** Until the person calls them anew, or has it at another device. They may answer somebody meanwhile. */
  const isLost = () => {
    const now = lastShown();
    if (!now || isCalling(callStore.getState(), calleeId)) return false;
    const { callDirection, remoteUserId } = now.record;
    return now === shown || callDirection === 'incoming' || remoteUserId !== calleeId;
  };
  for (const afterMs of LOOKS_AFTER_MS) {
    await wait(afterMs);
    if (await endLostCall(calleeId, request, isLost)) return;
  }
}
