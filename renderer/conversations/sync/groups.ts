import type { GroupMemberRow } from '../../../bridge';
import { logger } from '../../core/log';
import { asRecord, readText } from '../../core/net';
import { toGroupRow, toMemberRow } from '../../people';
import { GroupsDB, ownFirst } from '../../store';
import { listOf, type SyncGroup, type SyncMember } from './syncAnswer';
import type { SyncRun } from './syncRun';

const database = GroupsDB.getInstance();

export async function storeSyncGroups(items: SyncGroup[], run: SyncRun): Promise<void> {
  for (const item of items) {
    run.checkAccount();
    if (item.is_deleted) {
      await database.deleteGroup(item.id);
      continue;
    }
    const group = toGroupRow(item);
    const { show_member_added, show_member_left, show_member_removed } = item.settings ?? {};
    await database.insertGroup({
      ...group,
      show_member_added: show_member_added ? 1 : 0,
      show_member_left: show_member_left ? 1 : 0,
      show_member_removed: show_member_removed ? 1 : 0,
    });
    const members = listOf(item.members).map((member) => ({ ...member, group_id: group.id }));
    await storeSyncGroupMembers(members, run, { areAll: true });
  }
}

/** Changes a group that is stored; a new one comes with its members from elsewhere. */
export async function patchSyncGroup(item: Partial<SyncGroup>, run: SyncRun): Promise<void> {
  if (!item.id) return;
  run.checkAccount();
  const fields = asRecord(item);
  const name = readText(fields, 'name');
  const told = (['description', 'avatar_url'] as const).filter((column) => column in fields);
  await database.updateGroup(item.id, {
    ...(name && { name }),
    ...Object.fromEntries(told.map((column) => [column, readText(fields, column) ?? null])),
  });
}

export async function storeSyncGroupMembers(
  items: SyncMember[],
  run: SyncRun,
  { areAll } = { areAll: false },
): Promise<void> {
  /** Those of each group; null where that is not stored. */
  const stored = new Map<string, Map<string, GroupMemberRow> | null>();
  for (const item of ownFirst(items)) {
    const fields = asRecord(item);
    const groupId = readText(fields, 'group_id');
    const userId = readText(fields, 'user_id');
    // Nobody knows who that is.
    if (!groupId || !userId) continue;
    if (!item.is_removed && !stored.has(groupId)) {
      const group = await database.getGroup(groupId);
      const members = group && (await database.getGroupMembers(groupId));
      stored.set(groupId, members && new Map(members.map((member) => [member.user_id, member])));
      // Whoever was put into a group while away has the members, but not yet the group.
      if (!group) logger.messaging.log('[SyncService] Miembros de un grupo sin guardar:', groupId);
      // Nobody told who came and went before the person was put into it again: it is fetched anew.
      const isBack = !areAll && userId === run.userId;
      if (group && isBack && !stored.get(groupId)?.has(userId)) {
        run.checkAccount();
        await database.insertGroup(group);
        stored.set(groupId, null);
      }
    }
    run.checkAccount();
    const members = stored.get(groupId);
    if (item.is_removed) await database.removeGroupMember(groupId, userId);
    else if (members) {
      const known = members.get(userId);
      await database.addGroupMember(toMemberRow(item, groupId, Date.now(), known));
    }
  }
}
