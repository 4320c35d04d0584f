/*
 * Keeps an account's groups and their members in the store that the caller passes in; nothing is
 * cached, so a read answers what the tables hold at that moment. A group shares its id with its
 * conversation, which is why deleting one reaches into the other.
 */
import type { GroupMemberRow, GroupRow } from '../../bridge';
import { deleteConversation } from './conversations';
import { updateRow, writeRow } from './rows';
import type { Store } from './store';

/** Storing a group anew removes its members, which go with the row that is replaced. */
export function insertGroup(store: Store, group: GroupRow): void {
  // A caller that stores a known group again has to add its members after this, not before.
  writeRow(store, 'groups', group);
}

export function getGroups(store: Store): GroupRow[] {
  return store.statement<GroupRow>('SELECT * FROM groups ORDER BY updated_at DESC').all();
}

/**
 * Undefined when no group has this id.
 */
export function getGroup(store: Store, id: string): GroupRow | undefined {
  return store.statement<GroupRow>('SELECT * FROM groups WHERE id = ?').get(id);
}

export function updateGroup(store: Store, id: string, changes: Partial<GroupRow>): void {
  updateRow(store, 'groups', id, changes);
}

/** With its chat, which nobody would find any more. */
export function deleteGroup(store: Store, id: string): void {
  // Both deletions take effect or neither does: if the second throws, the group's row comes back.
  store.connection.transaction(() => {
    store.statement('DELETE FROM groups WHERE id = ?').run(id);
    deleteConversation(store, id);
  })();
}

export function addGroupMember(store: Store, member: GroupMemberRow): void {
  writeRow(store, 'group_members', member);
}

/** Ordinary members come before administrators. */
export function getGroupMembers(store: Store, groupId: string): GroupMemberRow[] {
  return store
    .statement<GroupMemberRow>(
      'SELECT * FROM group_members WHERE group_id = ? ORDER BY role DESC, username ASC',
    )
    .all(groupId);
}

/**
 * Needs both ids, so the user stays in other groups; without a matching row nothing changes.
 */
export function removeGroupMember(store: Store, groupId: string, userId: string): void {
  store
    .statement('DELETE FROM group_members WHERE group_id = ? AND user_id = ?')
    .run(groupId, userId);
}
