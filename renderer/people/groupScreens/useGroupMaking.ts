import { useRef } from 'react';
import type { GroupRow } from '../../../bridge';
import { currentAccountId } from '../../core/session';
import { type GroupDraft, groupsService } from '../groupsService';
import { GroupsStore } from '../groupsStore';

/**
 * Makes a group of a draft once. Where the answer to that got lost, the group may be there all the same:
 * the next try looks for it first.
 */
export function useGroupMaking(): (draft: GroupDraft) => Promise<GroupRow> {
  const tried = useRef<{ draft: string; knownIds: Set<string> }>(undefined);

  return async (draft) => {
    const asText = JSON.stringify(draft);
    if (tried.current?.draft === asText) {
      const { knownIds } = tried.current;
      const ownId = currentAccountId();
      const made = (await groupsService.fetchUserGroups()).find(
        ({ id, name, created_by: makerId }) =>
          name === draft.name && makerId === ownId && !knownIds.has(id),
      );
      if (made) return made;
    } else {
      const knownIds = new Set(GroupsStore.getState().groups.map(({ id }) => id));
      tried.current = { draft: asText, knownIds };
    }
    return groupsService.createGroup(draft);
  };
}
