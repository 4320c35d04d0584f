import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { groupsService } from '../../../people';

/** What the tiles of those who run the group say, by identity; nothing until the service has told. */
export function useAdminBadges(groupId: string | undefined): ReadonlyMap<string, string> {
  const { t } = useTranslation();
  const [admins, setAdmins] = useState<string[]>([]);
  useEffect(() => {
    if (!groupId) return;
    let isOver = false;
    groupsService.getGroupMembersFromBackend(groupId).then(
      (members) => {
        const found = members.filter(({ role }) => role === 'admin');
        if (!isOver) setAdmins(found.map(({ user_id }) => user_id));
      },
      () => {
        // The service has logged it, and the call goes on without badges.
      },
    );
    return () => {
      isOver = true;
    };
  }, [groupId]);
  return useMemo(() => new Map(admins.map((id) => [id, t('groups.call.adminBadge')])), [admins, t]);
}
