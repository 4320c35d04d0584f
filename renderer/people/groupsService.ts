import type { GroupMemberRow, GroupRow } from '../../bridge';
import { API_URL } from '../core/constants';
import { logFailure, logger } from '../core/log';
import {
  asList,
  asRecord,
  requestService,
  type ServiceRequest,
  safeJsonParse,
  serviceHeaders,
} from '../core/net';
import { authService, currentAccountId } from '../core/session';
import { GroupsDB, MessagesDatabase, watchAccount } from '../store';
import {
  type AvatarResult,
  deleteGroupAvatar,
  groupPath,
  setGroupAvatar,
  uploadGroupAvatar,
} from './groupAvatars';
import { toGroupRow, toMemberRow, toMemberRows } from './groupRows';

/** What the service answers to those who don't belong to a group. */
const STRANGER_STATUSES = [403, 404];
/** As many requests as an engine sends to one host at the same time. */
const GROUPS_AT_A_TIME = 6;

export interface GroupDraft {
  name: string;
  description?: string | null;
  avatar_url?: string | null;
  member_ids: string[];
}

export type GroupChanges = Partial<
  Pick<
    GroupRow,
    | 'name'
    | 'description'
    | 'avatar_url'
    | 'show_member_left'
    | 'show_member_removed'
    | 'show_member_added'
  >
>;

/**
 * The groups at the service, and the copy of them that this account keeps on this computer. What
 * changes a group is done at the service first; everything that shows groups reads the copy.
 */
export class GroupsService {
  private static readonly instance = new GroupsService();
  private userId: string | null = null;

  static getInstance(): GroupsService {
    return GroupsService.instance;
  }

  init(): Promise<void> {
    return logged('inicializando', async () => {
      await GroupsDB.getInstance().init();
      this.userId ??= authService.getCurrentUser()?.id || null;
      if (this.userId) return;
      logger.messaging.warn('⚠️ [GroupsService] No se encontró usuario en localStorage');
    });
  }

  /** The next operation looks anew who is signed in. */
  olvidarLaSesion(): void {
    this.userId = null;
  }

  /** Throws when nobody is signed in. */
  getCurrentUserId(): string {
    this.userId ??= authService.getCurrentUser()?.id || null;
    if (!this.userId) throw new Error('User ID not found. User must be logged in.');
    return this.userId;
  }

  getBaseUrl(): string {
    return API_URL;
  }

  getAuthHeaders(): Record<string, string> {
    return serviceHeaders();
  }

  createGroup(draft: GroupDraft): Promise<GroupRow> {
    return logged('creando grupo', async (isSameAccount) => {
      const { name, description, avatar_url, member_ids } = draft;
      const answer = await ask('Failed to create group', '/groups', {
        method: 'POST',
        body: {
          name,
          description: description || null,
          avatar_url: avatar_url || null,
          member_ids,
        },
      });
      const group = toGroupRow(answer.group);
      if (isSameAccount()) await storeWhole(group, readMembers(answer, group.id));
      return group;
    });
  }

  /** Brings the copy up to date. What the service no longer lists stays. */
  fetchUserGroups(): Promise<GroupRow[]> {
    return logged('obteniendo grupos', async (isSameAccount) => {
      const answer = await ask('Failed to fetch groups', '/groups');
      const groups = asList(answer.groups).map(toGroupRow);
      const stored = await GroupsDB.getInstance().searchGroups(currentAccountId() ?? '', '');
      const known = new Map(stored.map((group) => [group.id, group]));
      // Shared by the workers: each takes the next group that nobody has taken.
      const waiting = groups.values();
      const storeNext = async () => {
        for (const group of waiting) {
          const before = known.get(group.id);
          if (before) {
            // Its people are here: who comes and goes is told by events, or by the synchronisation.
            if (!isSameAccount()) return;
            await GroupsDB.getInstance().updateWhatDiffers(before, group);
            continue;
          }
          // A group that is stored loses its members, the person's own place in it among them: so
          // they have to be at hand.
          const members = await fetchMembersOrNone(group.id);
          if (!isSameAccount()) return;
          if (members.length > 0) await storeWhole(group, members);
          else await storeWithoutMembers(group);
        }
      };
      await Promise.all(Array.from({ length: GROUPS_AT_A_TIME }, storeNext));
      return groups;
    });
  }

  getUserGroupsFromDB(): Promise<GroupRow[]> {
    return logged('obteniendo grupos locales', async () =>
      GroupsDB.getInstance().getUserGroups(this.getCurrentUserId()),
    );
  }

  getGroup(groupId: string): Promise<GroupRow | null> {
    return logged('obteniendo grupo', () => GroupsDB.getInstance().getGroup(groupId));
  }

  /** Sends exactly the given fields. */
  updateGroup(groupId: string, changes: GroupChanges): Promise<GroupRow> {
    return logged('actualizando grupo', async (isSameAccount) => {
      const answer = await ask('Failed to update group', groupPath(groupId), {
        method: 'PATCH',
        body: changes,
      });
      const group = toGroupRow(answer.group);
      const { name, description, avatar_url } = group;
      if (isSameAccount()) {
        await GroupsDB.getInstance().updateGroup(groupId, { name, description, avatar_url });
      }
      return group;
    });
  }

  updateGroupInfo(groupId: string, changes: GroupChanges): Promise<GroupRow> {
    return this.updateGroup(groupId, changes);
  }

  deleteGroup(groupId: string): Promise<void> {
    return logged('eliminando grupo', async (isSameAccount) => {
      await send('Failed to delete group', groupPath(groupId), { method: 'DELETE' });
      if (isSameAccount()) await GroupsDB.getInstance().deleteGroup(groupId);
    });
  }

  fetchGroupMembers(groupId: string): Promise<GroupMemberRow[]> {
    return logged('obteniendo miembros', async (isSameAccount) => {
      const members = await fetchMembers(groupId, 'Failed to fetch group members');
      if (isSameAccount()) await GroupsDB.getInstance().addGroupMembers(members);
      return members;
    });
  }

  getGroupMembersFromDB(groupId: string): Promise<GroupMemberRow[]> {
    return logged('obteniendo miembros locales', () =>
      GroupsDB.getInstance().getGroupMembers(groupId),
    );
  }

  /**
   * Learns who belongs to the group now, and as what: no event tells of a new role. Whoever was taken
   * out may not ask any more, and loses their place in the copy, too.
   */
  async refreshMembers(groupId: string): Promise<void> {
    const isSameAccount = watchAccount();
    try {
      await this.fetchGroupMembers(groupId);
    } catch (error) {
      const isOut = STRANGER_STATUSES.includes((error as { status?: number }).status ?? 0);
      if (!isOut || !isSameAccount()) throw error;
      await GroupsDB.getInstance().removeGroupMember(groupId, this.getCurrentUserId());
    }
  }

  /** Leaves the copy as it is. */
  getGroupMembersFromBackend(groupId: string): Promise<GroupMemberRow[]> {
    return logged('obteniendo miembros del backend', () =>
      fetchMembers(groupId, 'Failed to get members from backend'),
    );
  }

  addMember(groupId: string, userId: string): Promise<void> {
    return logged('agregando miembro', async (isSameAccount) => {
      const answer = await ask('Failed to add member', `${groupPath(groupId)}/members`, {
        method: 'POST',
        body: { user_id: userId },
      });
      const member = toMemberRow(answer.member, groupId, Date.now());
      if (isSameAccount()) await GroupsDB.getInstance().addGroupMember(member);
    });
  }

  removeMember(groupId: string, userId: string): Promise<void> {
    return logged('eliminando miembro', async (isSameAccount) => {
      await send('Failed to remove member', memberPath(groupId, userId), { method: 'DELETE' });
      if (isSameAccount()) await GroupsDB.getInstance().removeGroupMember(groupId, userId);
    });
  }

  promoteMemberToAdmin(groupId: string, userId: string): Promise<GroupMemberRow> {
    return logged('promoviendo miembro', async (isSameAccount) => {
      const answer = await ask('Failed to promote member', memberPath(groupId, userId), {
        method: 'PATCH',
        body: { role: 'admin' },
      });
      if (isSameAccount()) await GroupsDB.getInstance().updateMemberRole(groupId, userId, 'admin');
      return toMemberRow(answer.member, groupId, Date.now());
    });
  }

  /** The group and its messages stay on this computer. */
  leaveGroup(groupId: string): Promise<void> {
    return logged('abandonando grupo', async (isSameAccount) => {
      const userId = this.getCurrentUserId();
      const answer = await requestService(`${groupPath(groupId)}/leave`, { method: 'DELETE' });
      if (!answer.ok) {
        const text = await answer.text();
        logger.messaging.error('❌ [GroupsService] Response text: ', text.slice(0, 500));
        const isReadable = safeJsonParse(text) !== null;
        const reason = isReadable
          ? refusalReason(answer, text)
          : `${answer.status} - ${text.slice(0, 100)}`;
        throw new Error(`Failed to leave group: ${reason}`);
      }
      if (isSameAccount()) await GroupsDB.getInstance().removeGroupMember(groupId, userId);
    });
  }

  /** The picture operations never reject; a failure has a text for the person. */
  uploadGroupAvatar(groupId: string, picture: File): Promise<AvatarResult> {
    return uploadGroupAvatar(groupId, picture);
  }

  updateGroupAvatar(groupId: string, avatarUrl: string): Promise<AvatarResult> {
    return setGroupAvatar(groupId, avatarUrl);
  }

  deleteGroupAvatar(groupId: string): Promise<AvatarResult> {
    return deleteGroupAvatar(groupId);
  }

  /** Of those that the person belongs to. */
  searchGroups(text: string): Promise<GroupRow[]> {
    return logged('buscando grupos', async () =>
      GroupsDB.getInstance().searchGroups(this.getCurrentUserId(), text),
    );
  }

  /** False also when it can't be known. */
  isAdmin(groupId: string): Promise<boolean> {
    return logged('verificando rol admin', async () =>
      GroupsDB.getInstance().isAdmin(groupId, this.getCurrentUserId()),
    ).catch(() => false);
  }

  /** Also of one that was deleted. Of a group that isn't stored yet, or whose members aren't, nobody knows. */
  async wasLeft(groupId: string): Promise<boolean> {
    try {
      const groups = GroupsDB.getInstance();
      const myId = this.getCurrentUserId();
      if (!(await groups.getGroup(groupId))) {
        return (await MessagesDatabase.getInstance().getDeletedConversationIds(myId)).has(groupId);
      }
      if (await groups.isMember(groupId, myId)) return false;
      return (await groups.getGroupMemberCount(groupId)) > 0;
    } catch {
      return false;
    }
  }

  /** False also when it can't be known. */
  isMember(groupId: string): Promise<boolean> {
    return logged('verificando membresía', async () =>
      GroupsDB.getInstance().isMember(groupId, this.getCurrentUserId()),
    ).catch(() => false);
  }
}

export const groupsService = GroupsService.getInstance();

/**
 * The work may ask whether the account is still the one for which it began. The next one's copy must
 * not take its groups.
 */
async function logged<Value>(
  doing: string,
  work: (isSameAccount: () => boolean) => Promise<Value>,
): Promise<Value> {
  const isSameAccount = watchAccount();
  const value = await logFailure(`❌ [GroupsService] Error ${doing}:`, () => work(isSameAccount));
  logger.messaging.log(`✅ [GroupsService] Terminado: ${doing}`);
  return value;
}

async function storeWhole(group: GroupRow, members: GroupMemberRow[]): Promise<void> {
  await GroupsDB.getInstance().insertGroup(group);
  await GroupsDB.getInstance().addGroupMembers(members);
}

async function storeWithoutMembers(group: GroupRow): Promise<void> {
  const groups = GroupsDB.getInstance();
  const stored = await groups.getGroup(group.id);
  if (stored) await groups.updateWhatDiffers(stored, group);
  else await groups.insertGroup(group);
}

async function fetchMembers(groupId: string, failure: string): Promise<GroupMemberRow[]> {
  return readMembers(await ask(failure, `${groupPath(groupId)}/members`), groupId);
}

async function fetchMembersOrNone(groupId: string): Promise<GroupMemberRow[]> {
  try {
    return await fetchMembers(groupId, 'Failed to fetch group members');
  } catch (error) {
    const line = `  ⚠️ [GroupsService] Error obteniendo miembros del grupo ${groupId}:`;
    logger.messaging.warn(line, error);
    return [];
  }
}

function readMembers(answer: Record<string, unknown>, groupId: string): GroupMemberRow[] {
  return toMemberRows(answer.members, groupId, Date.now());
}

function memberPath(groupId: string, userId: string): string {
  return `${groupPath(groupId)}/members/${encodeURIComponent(userId)}`;
}

async function ask(
  failure: string,
  path: string,
  request?: ServiceRequest,
): Promise<Record<string, unknown>> {
  return asRecord(await (await send(failure, path, request)).json());
}

async function send(failure: string, path: string, request?: ServiceRequest): Promise<Response> {
  const answer = await requestService(path, request);
  if (answer.ok) return answer;
  const { status } = answer;
  const reason = refusalReason(answer, await answer.text());
  throw Object.assign(new Error(`${failure}: ${reason}`), { status });
}

/** The service's own words, else the status. */
function refusalReason(answer: Response, text: string): string {
  return String(asRecord(safeJsonParse(text)).message || answer.status);
}
