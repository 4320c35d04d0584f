import type { Flag, GroupMemberRow, GroupRow } from '../../bridge';
import { asList, asRecord, finiteNumber, readText, resolveAvatarUrl } from '../core/net';

/** Reads a group as the service's answers and events describe it. */
export function toGroupRow(group: unknown): GroupRow {
  const fields = asRecord(group);
  const id = readText(fields, 'id', 'group_id');
  if (!id) throw new Error('The service sent a group without an id');
  const createdAt = readMoment(fields, 'created_at') ?? Date.now();
  /** The notices are shown unless somebody switched them off. */
  const readSwitch = (name: string): Flag => ((fields[name] ?? 1) ? 1 : 0);
  return {
    id,
    name: readText(fields, 'name') ?? '',
    description: readText(fields, 'description') ?? null,
    avatar_url: resolveAvatarUrl(readText(fields, 'avatar_url')) ?? null,
    created_by: readText(fields, 'created_by') ?? '',
    created_at: createdAt,
    updated_at: readMoment(fields, 'updated_at') ?? createdAt,
    show_member_left: readSwitch('show_member_left'),
    show_member_removed: readSwitch('show_member_removed'),
    show_member_added: readSwitch('show_member_added'),
  };
}

/** Without those of whom nobody knows who they are. */
export function toMemberRows(
  members: unknown,
  groupId: string,
  joinedAt: number,
): GroupMemberRow[] {
  return asList(members)
    .filter((member) => readText(asRecord(member), 'user_id'))
    .map((member) => toMemberRow(member, groupId, joinedAt));
}

/** Who has no time of joining has been there since `joinedAt`. What is known already fills the other gaps. */
export function toMemberRow(
  member: unknown,
  groupId: string,
  joinedAt: number,
  known?: GroupMemberRow,
): GroupMemberRow {
  const fields = asRecord(member);
  const userId = readText(fields, 'user_id');
  if (!userId) throw new Error('The service sent a member without an id');
  return {
    group_id: groupId,
    user_id: userId,
    username: readText(fields, 'username') ?? known?.username ?? '',
    role: readRole(fields.role) ?? known?.role ?? 'member',
    joined_at: readMoment(fields, 'joined_at') ?? known?.joined_at ?? joinedAt,
  };
}

function readRole(role: unknown): GroupMemberRow['role'] {
  return role === 'admin' || role === 'member' ? role : undefined;
}

/** In milliseconds. */
function readMoment(fields: Record<string, unknown>, name: string): number | undefined {
  return finiteNumber(Number(readText(fields, name)));
}
