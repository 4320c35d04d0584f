import type { GroupRow } from '../../bridge';
import type { ActiveGroupCall, GroupsState } from './groupsStore';

/** What becomes of the state when something happened to a group. */
type Changes = Partial<GroupsState>;

export function withGroup({ groups, currentGroup }: GroupsState, group: GroupRow): Changes {
  return {
    groups: groups.map((one) => (one.id === group.id ? group : one)),
    currentGroup: currentGroup?.id === group.id ? group : currentGroup,
  };
}

export function withoutGroup({ groups, currentGroup }: GroupsState, groupId: string): Changes {
  return {
    groups: groups.filter(({ id }) => id !== groupId),
    currentGroup: currentGroup?.id === groupId ? null : currentGroup,
  };
}

export function withoutMember({ currentGroupMembers }: GroupsState, userId: string): Changes {
  return { currentGroupMembers: currentGroupMembers.filter(({ user_id }) => user_id !== userId) };
}

/** Without a call, the group has none any more. */
export function withGroupCall(
  { activeGroupCalls }: GroupsState,
  groupId: string,
  call: ActiveGroupCall | undefined,
): Changes {
  const calls = new Map(activeGroupCalls);
  if (call) calls.set(groupId, call);
  else calls.delete(groupId);
  return { activeGroupCalls: calls };
}
