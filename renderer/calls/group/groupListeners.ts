import i18next from 'i18next';
import { logger } from '../../core/log';
import { resolveAvatarUrl } from '../../core/net';
import { callNoticeOf, showErrorNotice, showNotification } from '../../core/notices';
import { currentAccountId } from '../../core/session';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { groupCallService, settleLastWord } from '../api';
import { endedText } from '../oneToOne/callStore';
import { shownName } from '../widgets/shownName';
import {
  type GetGroupCall,
  type GroupCallActions,
  type GroupCallParticipant,
  type GroupInvitation,
  groupNameOf,
  invitationsOf,
  isInGroupCall,
  participantId,
  type SetGroupCall,
} from './groupCallState';
import { isInCallElsewhere } from './invitations';

const RESET_AFTER_END_MS = 1500;

export function createGroupListeners(
  set: SetGroupCall,
  get: GetGroupCall,
): Pick<GroupCallActions, 'setupSocketListeners'> {
  /** Calls that have rung here, or that the person is in: whoever comes later doesn't ring again. */
  const known = new Set<string>();
  const isKnown = (callSessionId: string) => callSessionId !== '' && known.has(callSessionId);

  const invite = (
    invitation: Omit<GroupInvitation, 'groupName'>,
    text: 'groups.incomingCall.notifStarted' | 'groups.incomingCall.notifJoined',
  ) => {
    known.add(invitation.callSessionId);
    const { groupId } = invitation;
    const groupName = groupNameOf(groupId);
    get().setIncomingGroupCall({ ...invitation, groupName });
    void showNotification({
      title: i18next.t('groups.incomingCall.notifTitle', { groupName }),
      body: i18next.t(text, { username: invitation.callerUsername }),
      about: callNoticeOf(invitation.callerUserId),
      needsWindow: true,
    });
  };

  const invitations = () => invitationsOf(get());

  const takeBack = async (
    callSessionId: string,
    isPointless: Promise<boolean>,
    how?: { isMissed: boolean },
  ) => {
    if (!(await isPointless)) return;
    const invitation = invitations().find((one) => one.callSessionId === callSessionId);
    if (invitation) get().forgetInvitation(invitation.groupId, how);
  };

  /** Answers whether the person is in a call already, with this one or with others. */
  const addParticipant = (event: MessagingEvents['group_call_participant_joined'], id: string) => {
    const { groupId, callSessionId, callState, participants } = get();
    const isThisCall =
      (groupId !== null && groupId === event.group_id) ||
      (callSessionId !== null && callSessionId === event.call_session_id);
    if (!isThisCall) return isInGroupCall(get());
    const isKnown = participants.some((participant) => participantId(participant) === id);
    const participant: GroupCallParticipant = {
      odooId: id,
      odooUsername: event.odoo_username || event.username || '',
      avatarUrl: resolveAvatarUrl(event.avatar_url),
      joinedAt: new Date().toISOString(),
      isActive: true,
    };
    set({
      participants: isKnown ? participants : [...participants, participant],
      callState: callState === 'waiting' ? 'connected' : callState,
    });
    return true;
  };

  const setupSocketListeners = () => {
    known.clear();
    return addListeners<MessagingEvents>(messagingSocketService, {
      group_call_started(event) {
        const { group_id: groupId = '', call_session_id: callSessionId = '' } = event;
        const { started_by_user_id: callerUserId = '', started_by_username } = event;
        const isHere = get().groupId === groupId && isInGroupCall(get());
        // Told again after a break of the line, it may have been declined here.
        if (isMe(callerUserId) || isHere || isKnown(callSessionId)) {
          known.add(callSessionId);
          return;
        }
        const callerUsername = shownName(started_by_username);
        invite(
          { groupId, callSessionId, callerUserId, callerUsername },
          'groups.incomingCall.notifStarted',
        );
      },

      group_call_participant_joined(event) {
        const { group_id: groupId = '', call_session_id: callSessionId = '' } = event;
        const id = String(event.odoo_id || event.user_id || '');
        const isInvited = invitations().some((invitation) => invitation.groupId === groupId);
        if (isMe(id)) {
          known.add(callSessionId);
          // The person has answered on another device, where a late refusal would put them out.
          settleLastWord(callSessionId);
          get().forgetInvitation(groupId);
          return;
        }
        if (addParticipant(event, id) || isInvited || isKnown(callSessionId)) return;
        const callerUsername = shownName(event.odoo_username || event.username);
        invite(
          { groupId, callSessionId, callerUserId: id, callerUsername },
          'groups.incomingCall.notifJoined',
        );
        // This device may have slept while the person joined with another one.
        void takeBack(callSessionId, isInCallElsewhere(callSessionId));
      },

      group_call_participant_left({ group_id: groupId, odoo_id, user_id }) {
        const id = String(odoo_id || user_id);
        // The person has declined on another device.
        if (groupId && isMe(id)) get().forgetInvitation(groupId);
        if (!groupId || groupId !== get().groupId) return;
        const participants = get().participants.filter((one) => participantId(one) !== id);
        set({ participants });
      },

      group_call_ended({ group_id: groupId, reason }) {
        if (!groupId) return;
        get().forgetInvitation(groupId, { isMissed: true });
        if (get().groupId !== groupId) return;
        logger.call.log('[groupCallStore] La llamada del grupo ha terminado:', reason);
        const text = endedText(reason);
        if (text) showErrorNotice(text);
        set({ callState: 'ended' });
        get().programarReinicio(RESET_AFTER_END_MS);
      },

      // Nobody tells again of calls that ended, or were answered elsewhere, while the connection was gone.
      connect() {
        for (const { callSessionId } of invitations()) {
          void takeBack(callSessionId, groupCallService.isOver(callSessionId), { isMissed: true });
          void takeBack(callSessionId, isInCallElsewhere(callSessionId));
        }
      },
    });
  };

  return { setupSocketListeners };
}

function isMe(id: unknown): boolean {
  return String(id) === currentAccountId();
}
