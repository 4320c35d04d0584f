import { useEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { whileWanted } from '../../../core/answers';
import { groupsService } from '../../../people';

/** What the tiles of those who run the group say, by identity; nothing until the service has told. */
export function useAdminBadges(groupId: string | undefined): ReadonlyMap<string, string> {
  const { t } = useTranslation();
  const [admins, setAdmins] = useState<string[]>([]);
  useEffect(() => {
    if (!groupId) return;
    // The service has logged a failure, and the call goes on without badges.
    const members = groupsService.getGroupMembersFromBackend(groupId).catch(() => []);
    return whileWanted(members, (found) => {
      setAdmins(found.filter(({ role }) => role === 'admin').map(({ user_id }) => user_id));
    });
  }, [groupId]);
  return useMemo(() => new Map(admins.map((id) => [id, t('groups.call.adminBadge')])), [admins, t]);
}
