import { logger } from '../../../core/log';
import { callService, videoCallService, waitBrieflyFor } from '../../api';
import { type CallActions, type GetState, NO_CALL, type SetState } from './callState';

type EndingActions = Pick<
  CallActions,
  'rejectCall' | 'endCall' | 'resetCall' | 'programarReinicio'
>;

const RESET_AFTER_OWN_END_MS = 1000;

/** Sessions that the person is done with, though the service may not have heard it yet. */
const left = new Set<string>();

/** Such a call doesn't ring here again. */
export function hasLeftCall(callSessionId: string): boolean {
  return left.has(callSessionId.toLowerCase());
}

/** For the next person to sign in. */
export function forgetLeftCalls(): void {
  left.clear();
}

export function createEnding(set: SetState, get: GetState): EndingActions {
  /** Ends the call here, whatever the service says to it. */
  async function leave(tellService: () => Promise<unknown>): Promise<void> {
    const { callSessionId } = get();
    if (callSessionId) left.add(callSessionId.toLowerCase());
    set({ callState: 'ending' });
    await waitBrieflyFor(tellService());
    if (get().callSessionId !== callSessionId) {
      logger.call.warn('[callStore] Ya hay otra llamada: la que acabó no la toca');
      return;
    }
    set({ callState: 'ended' });
    get().programarReinicio(RESET_AFTER_OWN_END_MS);
  }

  return {
    async rejectCall(reason) {
      const { callSessionId, callerId, callType, callState } = get();
      if (!callSessionId || !callerId || isOver(callState)) return;
      await leave(() =>
        callType === 'video'
          ? videoCallService.rejectVideoCall(callSessionId)
          : callService.rejectCall(callSessionId, callerId, reason),
      );
    },

    async endCall(reason) {
      const { callSessionId, callType, callState } = get();
      const otherUserId = otherPersonOf(get());
      if (!callSessionId || !otherUserId || isOver(callState)) return;
      await leave(() =>
        callType === 'video'
          ? videoCallService.endVideoCall(callSessionId, reason)
          : callService.endCall({ callSessionId, otherUserId, reason }),
      );
    },

    resetCall: () => set(NO_CALL),

    programarReinicio(delayMs) {
      const { callSessionId } = get();
      setTimeout(() => {
        const now = get();
        if (now.callState === 'ended' && now.callSessionId === callSessionId) now.resetCall();
      }, delayMs);
    },
  };
}

export function otherPersonOf(
  call: Pick<ReturnType<GetState>, 'callDirection' | 'callerId' | 'calleeId'>,
): string | null {
  return call.callDirection === 'incoming' ? call.callerId : call.calleeId;
}

function isOver(callState: string): boolean {
  return callState === 'ending' || callState === 'ended';
}
