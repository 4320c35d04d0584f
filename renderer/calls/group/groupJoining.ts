import { withinTime } from '../../core/helpers';
import { logger } from '../../core/log';
import { callService, type GroupCallToJoin, groupCallService } from '../api';
import {
  type GetGroupCall,
  type GroupCallActions,
  NO_GROUP_CALL,
  type SetGroupCall,
} from './groupCallState';

type JoiningActions = Pick<
  GroupCallActions,
  'joinGroupCall' | 'leaveGroupCall' | 'resetGroupCall' | 'programarReinicio' | 'getGroupCallStatus'
>;

const STILL_IN_A_CALL = 'already have an active call';
const RESET_AFTER_OWN_LEAVE_MS = 1000;
/** Nobody waits for a service that does not answer to get out of a call. The request goes on. */
const LONGEST_WAIT_FOR_SERVICE_MS = 3000;

export function createJoining(set: SetGroupCall, get: GetGroupCall): JoiningActions {
  return {
    async joinGroupCall(groupId, translationEnabled = false, voiceFingerprintId = undefined) {
      if (get().callState === 'joining' && get().groupId === groupId) {
        logger.call.warn('[groupCallStore] Ya se está entrando en la llamada de este grupo');
        return false;
      }
      set({ callState: 'joining', groupId });
      const isWanted = () => get().groupId === groupId;
      // Or a call that the service still holds would keep the person out.
      await callService.endActiveCall();
      if (!isWanted()) return giveUp();
      const answer = await join({ groupId, translationEnabled, voiceFingerprintId }, isWanted);
      if (!isWanted()) {
        // Or the others would see somebody who isn't there.
        if (answer.success) void groupCallService.leaveGroupCall(answer.data);
        return giveUp();
      }
      if (!answer.success) {
        set({ callState: 'idle' });
        return false;
      }
      const { isNewCall: isAdmin, activeParticipants: participants, ...call } = answer.data;
      const callState = participants.length > 0 ? 'connected' : 'waiting';
      set({ ...call, callState, isAdmin, participants });
      return true;
    },

    async leaveGroupCall() {
      const { callSessionId } = get();
      if (!callSessionId) return;
      set({ callState: 'leaving' });
      await withinTime(
        groupCallService.leaveGroupCall({ callSessionId }),
        LONGEST_WAIT_FOR_SERVICE_MS,
      ).catch((error) => logger.call.error('[groupCallStore] Error al salir:', error));
      if (get().callSessionId !== callSessionId) return;
      set({ callState: 'ended' });
      get().programarReinicio(RESET_AFTER_OWN_LEAVE_MS);
    },

    async getGroupCallStatus(id) {
      const answer = await groupCallService.getGroupCallStatus(id);
      return answer.success ? answer.data : null;
    },

    resetGroupCall: () => set(NO_GROUP_CALL),

    programarReinicio(delayMs) {
      const { callSessionId } = get();
      setTimeout(() => {
        const now = get();
        if (now.callState !== 'ended' || now.callSessionId !== callSessionId) return;
        set({ ...NO_GROUP_CALL, incomingGroupCall: now.incomingGroupCall });
      }, delayMs);
    },
  };
}

/** Once more when the service still holds another call, and lets it be ended. */
async function join(call: GroupCallToJoin, isWanted: () => boolean) {
  const answer = await groupCallService.joinGroupCall(call);
  if (answer.success || !answer.error.includes(STILL_IN_A_CALL)) return answer;
  const { success } = await callService.endActiveCall();
  return success && isWanted() ? await groupCallService.joinGroupCall(call) : answer;
}

function giveUp(): false {
  logger.call.warn('[groupCallStore] Ya no se quiere entrar en esta llamada');
  return false;
}
