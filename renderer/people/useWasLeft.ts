import { useEffect, useState } from 'react';
import { whileWanted } from '../core/answers';
import { groupsService } from './groupsService';
import { GroupsStore } from './groupsStore';

/** Whether the person no longer belongs to a group, or it is no more: nothing can be done there then. */
export function useWasLeft(groupId: string | undefined): boolean {
  // Another record whenever the groups were read again, none once it is deleted.
  const group = GroupsStore(({ groups }) => groups.find(({ id }) => id === groupId));
  const [leftId, setLeftId] = useState<string>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: what is stored changes with the record.
  useEffect(() => {
    if (!groupId) return;
    return whileWanted(groupsService.wasLeft(groupId), (wasLeft) =>
      setLeftId(wasLeft ? groupId : undefined),
    );
  }, [groupId, group]);
  return leftId !== undefined && leftId === groupId;
}
