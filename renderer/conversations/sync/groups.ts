import type { GroupRow } from '../../../bridge';
import { logger } from '../../core/log';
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
    const { id, name, description, avatar_url, created_by, created_at, updated_at } = item;
    const { show_member_added, show_member_left, show_member_removed } = item.settings ?? {};
    await database.insertGroup({
      id,
      name,
      description: description ?? null,
      avatar_url: avatar_url ?? null,
      created_by,
      created_at,
      updated_at,
      show_member_added: show_member_added ? 1 : 0,
      show_member_left: show_member_left ? 1 : 0,
      show_member_removed: show_member_removed ? 1 : 0,
    });
    await storeSyncGroupMembers(listOf(item.members), run, { areAll: true });
  }
}

/** Changes a group that is stored; a new one comes with its members from elsewhere. */
export async function patchSyncGroup(item: Partial<SyncGroup>, run: SyncRun): Promise<void> {
  if (!item.id) return;
  run.checkAccount();
  const { name, description, avatar_url, updated_at } = item;
  const told = Object.entries({ name, description, avatar_url, updated_at }).filter(
    ([, value]) => value !== undefined,
  );
  await database.updateGroup(item.id, Object.fromEntries(told) as Partial<GroupRow>);
}

export async function storeSyncGroupMembers(
  items: SyncMember[],
  run: SyncRun,
  { areAll } = { areAll: false },
): Promise<void> {
  const isStored = new Map<string, boolean>();
  for (const { group_id, user_id, username, role, joined_at, is_removed } of ownFirst(items)) {
    if (!is_removed && !isStored.has(group_id)) {
      const group = await database.getGroup(group_id);
      isStored.set(group_id, group !== null);
      // Whoever was put into a group while away has the members, but not yet the group.
      if (!group) logger.messaging.log('[SyncService] Miembros de un grupo sin guardar:', group_id);
      // Nobody told who came and went before the person was put into it again: it is fetched anew.
      const isBack = group && !areAll && user_id === run.userId;
      if (isBack && !(await database.isMember(group_id, user_id))) {
        run.checkAccount();
        await database.insertGroup(group);
        isStored.set(group_id, false);
      }
    }
    run.checkAccount();
    if (is_removed) await database.removeGroupMember(group_id, user_id);
    else if (isStored.get(group_id)) {
      await database.addGroupMember({ group_id, user_id, username, role, joined_at });
    }
  }
}
