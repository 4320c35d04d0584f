import type { StoreApi } from 'zustand';
import type { GroupMemberRow } from '../../bridge';
import { logger } from '../core/log';
import { avatarAfter, resolveAvatarUrl } from '../core/net';
import { addListeners, type MessagingEvents, messagingSocketService } from '../core/sockets';
import { GroupsDB, watchAccount } from '../store';
import { withGroup, withGroupCall, withoutGroup, withoutMember } from './groupChanges';
import { toGroupRow, toMemberRows } from './groupRows';
import type { ActiveGroupCall, GroupsState } from './groupsStore';
import { onGroupsChanged } from './neededFromAbove';

type Store = Pick<StoreApi<GroupsState>, 'getState' | 'setState'>;

/**
 * Keeps the store and this computer's copy in step with what others do to the groups. What can't be
 * written into the copy still shows.
 */
export function listenToGroups(ownId: string, store: Store): () => void {
  const { getState: get, setState: set } = store;
  const groupsDB = () => GroupsDB.getInstance();

  const takeOut =
    (event: 'member_left' | 'member_removed') =>
    async ({ group_id, user_id }: MessagingEvents[typeof event]) => {
      logger.messaging.log(`👥 [GroupsStore] ${event}`, group_id, user_id);
      if (!group_id || !user_id) return;
      await persist(`persistir ${event}`, () => groupsDB().removeGroupMember(group_id, user_id));
      if (get().currentGroup?.id === group_id) set(withoutMember(get(), user_id));
      // Its chat learns from there that nothing can be written any more.
      if (user_id === ownId) await get().loadGroups();
      refreshConversations();
    };

  const countParticipants = (event: MessagingEvents['group_call_participant_joined']) => {
    const { group_id: groupId = '', active_participants_count: count } = event;
    logger.call.log('📞 [GroupsStore] Participantes de la llamada de grupo:', groupId, count);
    const call = get().getGroupCallStatus(groupId);
    if (!call || count === undefined) return;
    set(withGroupCall(get(), groupId, { ...call, active_participants_count: count }));
  };

  return addListeners<MessagingEvents>(messagingSocketService, {
    group_message() {
      logger.messaging.log('👥 [GroupsStore] group_message');
      return get().loadGroups();
    },

    async member_joined({ group_id, user_id, username = '' }) {
      logger.messaging.log('👥 [GroupsStore] member_joined', group_id, user_id);
      if (!group_id || !user_id) return;
      const isSameAccount = watchAccount();
      const joined_at = Date.now();
      const member: GroupMemberRow = { group_id, user_id, username, role: 'member', joined_at };
      await persist('persistir member_joined', () => groupsDB().addGroupMember(member));
      refreshConversations();
      const { currentGroup, currentGroupMembers: members } = get();
      if (!isSameAccount() || currentGroup?.id !== group_id) return;
      if (members.some((one) => one.user_id === user_id)) return;
      set({ currentGroupMembers: [...members, member] });
    },

    member_left: takeOut('member_left'),
    member_removed: takeOut('member_removed'),

    async group_updated({ group_id, name, description, avatar_url }) {
      logger.messaging.log('👥 [GroupsStore] group_updated', group_id);
      if (!group_id) return;
      try {
        const present = Object.entries({ name, description, avatar_url }).filter(
          ([, value]) => value !== undefined,
        );
        await groupsDB().updateGroup(group_id, Object.fromEntries(present));
        const group = await groupsDB().getGroup(group_id);
        if (group) set(withGroup(get(), group));
        refreshConversations();
      } catch (error) {
        logger.messaging.error('❌ [GroupsStore] Error actualizando grupo:', error);
      }
    },

    async group_deleted(event) {
      const groupId = event.group_id ?? event.id;
      logger.messaging.log('👥 [GroupsStore] group_deleted', groupId);
      if (!groupId) {
        logger.messaging.warn('👥 [GroupsStore] group_deleted sin identificador de grupo:', event);
        return;
      }
      await persist('borrar un grupo', () => groupsDB().deleteGroup(groupId));
      set(withoutGroup(get(), groupId));
      refreshConversations();
    },

    async group_created(event) {
      logger.messaging.log('👥 [GroupsStore] group_created', event.id);
      if (event.created_by === ownId) {
        logger.messaging.log('⏭️ [GroupsStore] Ignorando group_created porque yo lo creé');
        return;
      }
      try {
        const group = toGroupRow(event);
        await groupsDB().insertGroup(group);
        const members = toMemberRows(event.members, group.id, group.created_at);
        await persist('guardar los miembros de group_created', () =>
          groupsDB().addGroupMembers(members),
        );
        await get().loadGroups();
        refreshConversations();
      } catch (error) {
        logger.messaging.error('❌ [GroupsStore] Error procesando group_created:', error);
      }
    },

    async user_profile_updated(event) {
      const { user_id, username = '', display_name = null, preferred_language } = event;
      logger.messaging.log('👥 [GroupsStore] user_profile_updated', user_id);
      if (!user_id) return;
      const { profile_picture_url: picture } = event;
      const avatarUrl = picture && resolveAvatarUrl(picture);
      try {
        await groupsDB().updateMemberProfile(
          user_id,
          username,
          display_name,
          avatarUrl,
          preferred_language,
        );
        const currentGroupMembers = get().currentGroupMembers.map((member) => {
          if (member.user_id !== user_id) return member;
          return {
            ...member,
            username,
            display_name,
            avatar_url: avatarAfter(avatarUrl, member.avatar_url),
            preferred_language: preferred_language || member.preferred_language,
          };
        });
        set({ currentGroupMembers });
      } catch (error) {
        logger.messaging.error('❌ [GroupsStore] Error procesando user_profile_updated:', error);
      }
    },

    group_call_started({ group_id, call_session_id = '' }) {
      logger.call.log('📞 [GroupsStore] group_call_started', group_id);
      if (!group_id) return;
      const call: ActiveGroupCall = {
        is_active: true,
        call_session_id,
        active_participants: [],
        active_participants_count: 1,
      };
      set(withGroupCall(get(), group_id, call));
    },
    group_call_participant_joined: countParticipants,
    group_call_participant_left: countParticipants,
    group_call_ended({ group_id = '' }) {
      logger.call.log('📞 [GroupsStore] group_call_ended', group_id);
      set(withGroupCall(get(), group_id, undefined));
    },
  });
}

/** The list of chats shows the groups, too. Nobody waits for it. */
export async function refreshConversations(): Promise<void> {
  try {
    await onGroupsChanged();
  } catch (error) {
    logger.messaging.warn('[GroupsStore] No se pudo refrescar la lista de chats:', error);
  }
}

async function persist(what: string, write: () => Promise<void>): Promise<void> {
  try {
    await write();
  } catch (error) {
    logger.messaging.error(`❌ [GroupsStore] No se pudo ${what}:`, error);
  }
}
