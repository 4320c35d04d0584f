import { useCallback, useEffect, useState } from 'react';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import { useIsShown } from '../../core/ui';
import { groupsService } from '../groupsService';
import { GroupsStore } from '../groupsStore';

/** The group of the screen, with its members and the person's place among them. */
export function useGroupDetails(groupId: string) {
  const isShown = useIsShown();
  const ownId = AuthStore((state) => state.user?.id);
  const group = GroupsStore(({ currentGroup }) =>
    currentGroup?.id === groupId ? currentGroup : null,
  );
  const members = GroupsStore((state) => state.currentGroupMembers);
  const [isLoading, setIsLoading] = useState(true);
  const [isAdmin, setIsAdmin] = useState(false);

  /** After a change. Another group's screen, opened meanwhile, must not get this one. */
  const reload = useCallback(async () => {
    if (isShown()) await GroupsStore.getState().selectGroup(groupId);
  }, [groupId, isShown]);

  const load = useCallback(async () => {
    await reload();
    setIsAdmin(await groupsService.isAdmin(groupId));
  }, [groupId, reload]);

  /** Of new roles only the service knows. Without its answer everything stays as it is. */
  const refresh = useCallback(
    () => groupsService.refreshMembers(groupId).then(load, () => {}),
    [groupId, load],
  );

  useEffect(() => {
    void load().then(() => {
      logger.messaging.log('[GroupDetails] Detalles del grupo cargados');
      setIsLoading(false);
      return refresh();
    });
  }, [load, refresh]);

  const isTakenOut =
    !isLoading && group !== null && !members.some((member) => member.user_id === ownId);
  useEffect(() => {
    if (isTakenOut) void refresh();
  }, [isTakenOut, refresh]);

  return { group, members, isLoading, isAdmin, reload };
}
