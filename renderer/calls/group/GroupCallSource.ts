import i18next from 'i18next';
import { logger } from '../../core/log';
import type { MeetingPerson } from '../../core/meetings';
import { asRecord, readText } from '../../core/net';
import type { CallSession, CallSource } from '../../rooms';
import { type GroupCallToJoin, groupCallService, otherCallText, replaceOldCall } from '../api';

export const GROUP_JOIN_FAILED = 'GROUP_JOIN_FAILED';

/** The call of a group, for the window in which it runs. */
export function GroupCallSource({
  groupName,
  callSessionId,
  ...call
}: GroupCallToJoin & {
  groupName: string;
  /** Of the call that is meant, where it runs already. */
  callSessionId?: string;
}): CallSource {
  return {
    kind: 'group',
    title: groupName,
    async join(): Promise<CallSession> {
      const isOver = () => new Error(i18next.t('groups.incomingCall.noActiveCall'));
      // The join would begin another one, and ring at everybody.
      if (callSessionId && (await groupCallService.isOver(callSessionId))) throw isOver();
      const answer = await replaceOldCall(() => groupCallService.joinGroupCall(call));
      if (!answer.success) {
        throw new Error(otherCallText(answer.error) ?? (answer.error || GROUP_JOIN_FAILED));
      }
      const { data } = answer;
      if (callSessionId && data.isNewCall && data.callSessionId !== callSessionId) {
        // Its caller gave up in this very moment.
        await groupCallService.leaveGroupCall(data);
        throw isOver();
      }
      return {
        sessionId: data.callSessionId,
        roomName: data.roomName,
        livekitUrl: data.liveKitRoomUrl,
        token: data.liveKitToken,
        translationEnabled: data.translationEnabled,
        isModerator: data.isNewCall,
        participants: data.activeParticipants.flatMap(
          (member) => groupMemberToRoomParticipant(member) ?? [],
        ),
      };
    },
    async leave(sessionId) {
      const answer = await groupCallService.leaveGroupCall({ callSessionId: sessionId });
      if (!answer.success) logger.call.warn('[GroupCallSource] Error al salir:', answer.error);
    },
  };
}

/** Null for an entry that names nobody. */
export function groupMemberToRoomParticipant(member: unknown): MeetingPerson | null {
  const fields = asRecord(member);
  const identity = readText(fields, 'odooId', 'odoo_id');
  if (!identity) return null;
  return {
    identity,
    displayName: readText(fields, 'displayName', 'odooUsername', 'odoo_username') ?? identity,
    language: readText(fields, 'preferredLanguage'),
  };
}
