import { useEffect, useMemo, useState } from 'react';
import type { GroupMemberRow } from '../../../bridge';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { GroupsDB } from '../../store';

type Profile = Partial<GroupMemberRow>;
/** By the person's id. */
type Profiles = ReadonlyMap<string, Profile>;

/** The members with their profiles, as they were last seen or have changed since. */
export function useMembersWithCache(groupId: string, members: GroupMemberRow[]): GroupMemberRow[] {
  const [cached, setCached] = useState<Profiles>(new Map());
  const updates = useMemberProfileUpdates();

  useEffect(() => {
    if (members.length === 0) return;
    let isOver = false;
    const read = async () => {
      const profiles = await readProfiles(groupId);
      if (!isOver) setCached(profiles);
    };
    const ids = members.map((member) => member.user_id);
    // Nobody waits for the profiles that have to be fetched first.
    void read();
    void GroupsDB.getInstance().cacheGroupMembersBatch(groupId, ids).then(read);
    return () => {
      isOver = true;
    };
  }, [groupId, members]);

  return useMemo(
    () =>
      members.map((member) => ({
        ...member,
        ...cached.get(member.user_id),
        ...updates.get(member.user_id),
      })),
    [members, cached, updates],
  );
}

/** People of a group by their ids, also those who have left it. */
export function useGroupPeople(
  groupId: string,
  userIds: string[],
): ReadonlyMap<string, GroupMemberRow> {
  const wanted = JSON.stringify(userIds);
  const members = useMemo(
    () =>
      (JSON.parse(wanted) as string[]).map(
        (user_id): GroupMemberRow => ({
          group_id: groupId,
          user_id,
          username: '',
          role: 'member',
          joined_at: 0,
        }),
      ),
    [groupId, wanted],
  );
  const people = useMembersWithCache(groupId, members);
  return useMemo(() => new Map(people.map((person) => [person.user_id, person])), [people]);
}

/** What people change about themselves while the screen is open. */
function useMemberProfileUpdates(): Profiles {
  const [updates, setUpdates] = useState<Profiles>(new Map());
  useEffect(
    () =>
      addListeners<MessagingEvents>(messagingSocketService, {
        user_profile_updated(event) {
          const { display_name, profile_picture_url: avatar_url, preferred_language } = event;
          const told = { display_name, avatar_url, preferred_language };
          const id = String(event.user_id);
          const update = {
            ...(event.username && { username: event.username }),
            ...keep(told, (value) => value !== undefined),
          };
          setUpdates((known) => new Map(known).set(id, { ...known.get(id), ...update }));
        },
      }),
    [],
  );
  return updates;
}

async function readProfiles(groupId: string): Promise<Profiles> {
  const rows = await GroupsDB.getInstance().getAllCachedMembers(groupId);
  return new Map(
    rows.map(({ user_id, username, display_name, avatar_url, preferred_language }) => {
      const profile = { username, display_name, avatar_url, preferred_language };
      return [user_id, keep(profile, Boolean)];
    }),
  );
}

function keep(profile: Profile, isKept: (value: unknown) => boolean): Profile {
  return Object.fromEntries(Object.entries(profile).filter(([, value]) => isKept(value)));
}
