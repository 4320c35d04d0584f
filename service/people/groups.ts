import type { Contacts, Data, Group, Groups, Member, Messages, User, Users } from '../data';
import { ok, type Router, refuse, refuseInWords, type SignedInCall, textOf } from '../http';
import type { Events } from '../sockets';
import type { People } from './people';
import type { Pictures } from './pictures';

interface Needs {
  users: Users;
  contacts: Contacts;
  groups: Groups;
  messages: Messages;
  pictures: Pictures;
  people: People;
  together: Data['together'];
  events: Events;
  /** Somebody is no longer in the group, or the group itself is gone. */
  onMembersChange(groupId: string): void;
}

/** As long as the fields in which people write them. */
const MAX_NAME_LENGTH = 50;
const MAX_DESCRIPTION_LENGTH = 200;

const NOT_FOUND = refuseInWords(404, 'NOT_FOUND', 'noSuchGroup');
const NOT_ADMIN = refuseInWords(403, 'FORBIDDEN', 'onlyAdmins');

export function toWireGroup(group: Group, pictures: Pictures) {
  return {
    id: group.id,
    name: group.name,
    description: group.description,
    avatar_url: pictures.addressOf(group.picture_id),
    created_by: group.created_by,
    created_at: group.created_at,
    updated_at: group.updated_at,
    show_member_added: 1,
    show_member_left: 1,
    show_member_removed: 1,
  };
}

export function toWireMember({ group_id, user_id, username, role, joined_at }: Member) {
  return { group_id, user_id, username, role, joined_at };
}

export function addGroupCalls(router: Router, needs: Needs): void {
  const { users, contacts, groups, messages, pictures, people, together, events } = needs;
  const { onMembersChange } = needs;

  const idsOfMembers = (groupId: string) => groups.members(groupId).map(({ user_id }) => user_id);

  /** Somebody who may be put into a group by this person. */
  function findNewcomer(id: string, inviterId: string): User | undefined {
    return contacts.isBlocked(id, inviterId) ? undefined : users.byId(id);
  }

  /** The group of the call's path, with the caller's place in it; strangers learn nothing of it. */
  function enter({ user, params }: SignedInCall) {
    const group = groups.byId(params.id ?? '');
    const self = group && groups.member(group.id, user.id);
    return self ? { group, isAdmin: self.role === 'admin' } : null;
  }

  router.signedIn('GET', '/api/groups', ({ user }) =>
    ok({ groups: groups.of(user.id).map((group) => toWireGroup(group, pictures)) }),
  );

  /** Gives people the group as if it were new to them. */
  function tellWhole(group: Group, receivers: string[], exceptSession?: string): void {
    const members = groups.members(group.id).map(toWireMember);
    const whole = { ...toWireGroup(group, pictures), group_id: group.id, members };
    for (const id of receivers) {
      // Tavio takes a group of one's own making for known, which it isn't on one's other devices.
      const payload = id === group.created_by ? { ...whole, created_by: undefined } : whole;
      events.messaging([id], 'group_created', payload, exceptSession);
    }
  }

  router.signedIn('POST', '/api/groups', async ({ user, session, readJson }) => {
    const body = await readJson();
    const name = readName(body);
    if (!name) return refuseInWords(400, 'NAME_REQUIRED', 'groupNeedsName');
    const wanted = Array.isArray(body.member_ids) ? body.member_ids.map(String) : [];
    const others = [...new Set(wanted)].filter((id) => id !== user.id && findNewcomer(id, user.id));
    const group = together(() => {
      const made = groups.add({
        name,
        description: readDescription(body),
        picture_id: pictures.idOf(textOf(body.avatar_url)),
        created_by: user.id,
      });
      for (const id of others) groups.join(made.id, id, 'member');
      return made;
    });
    const answer = {
      group: toWireGroup(group, pictures),
      members: groups.members(group.id).map(toWireMember),
    };
    tellWhole(group, [user.id, ...others], session.id);
    for (const [index, id] of others.entries()) {
      people.introduce(id, [user.id, ...others.slice(0, index)]);
    }
    return ok(answer);
  });

  router.signedIn('PATCH', '/api/groups/:id', async (call) => {
    const place = enter(call);
    if (!place) return NOT_FOUND;
    if (!place.isAdmin) return NOT_ADMIN;
    const body = await call.readJson();
    const changes: Parameters<Groups['update']>[1] = {};
    const name = readName(body);
    if (name) changes.name = name;
    // Who names a group and leaves out the description has emptied it.
    if (name || body.description !== undefined) {
      changes.description = readDescription(body);
    }
    if (body.avatar_url !== undefined) changes.picture_id = pictures.idOf(textOf(body.avatar_url));
    const group = change(place.group, changes);
    return ok({ group, avatar_url: group.avatar_url });
  });

  router.signedIn('POST', '/api/groups/:id/avatar', async (call) => {
    const place = enter(call);
    if (!place) return NOT_FOUND;
    if (!place.isAdmin) return NOT_ADMIN;
    const received = await pictures.receive(call);
    if (!received.ok) return received.refusal;
    return ok({ avatar_url: change(place.group, { picture_id: received.id }).avatar_url });
  });

  function change(group: Group, changes: Parameters<Groups['update']>[1]) {
    groups.update(group.id, changes);
    const changed = toWireGroup({ ...group, ...changes, updated_at: Date.now() }, pictures);
    const { name, description, avatar_url } = changed;
    const update = { group_id: group.id, name, description, avatar_url };
    events.messaging(idsOfMembers(group.id), 'group_updated', update);
    return changed;
  }

  router.signedIn('DELETE', '/api/groups/:id', (call) => {
    const place = enter(call);
    if (!place) return NOT_FOUND;
    if (!place.isAdmin) return NOT_ADMIN;
    const members = idsOfMembers(place.group.id);
    groups.update(place.group.id, { deleted_at: Date.now() });
    events.messaging(members, 'group_deleted', { group_id: place.group.id });
    onMembersChange(place.group.id);
    return ok();
  });

  router.signedIn('DELETE', '/api/groups/:id/leave', (call) => {
    const place = enter(call);
    if (!place) return NOT_FOUND;
    takeOut(place.group.id, call.user.id, 'member_left');
    return ok();
  });

  router.signedIn('GET', '/api/groups/:id/members', (call) => {
    const place = enter(call);
    return place ? ok({ members: groups.members(place.group.id).map(toWireMember) }) : NOT_FOUND;
  });

  router.signedIn('POST', '/api/groups/:id/members', async (call) => {
    const place = enter(call);
    if (!place) return NOT_FOUND;
    if (!place.isAdmin) return NOT_ADMIN;
    const { group } = place;
    const wantedId = String((await call.readJson()).user_id);
    // First: it holds for members who have blocked the caller, too, and must not tell of that.
    if (groups.member(group.id, wantedId)) return refuse(409, 'ALREADY_MEMBER');
    const newcomer = findNewcomer(wantedId, call.user.id);
    if (!newcomer) return refuseInWords(404, 'USER_NOT_FOUND', 'noSuchPerson');
    groups.join(group.id, newcomer.id, 'member');
    const others = idsOfMembers(group.id).filter((id) => id !== newcomer.id);
    events.messaging(others, 'member_joined', {
      group_id: group.id,
      user_id: newcomer.id,
      username: newcomer.username ?? '',
    });
    // For the newcomer the whole group is new.
    tellWhole(group, [newcomer.id]);
    people.introduce(newcomer.id, others);
    return ok({ member: memberOf(group.id, newcomer.id) });
  });

  router.signedIn('PATCH', '/api/groups/:id/members/:userId', async (call) => {
    const place = enter(call);
    const userId = call.params.userId ?? '';
    if (!place || !groups.member(place.group.id, userId)) return NOT_FOUND;
    if (!place.isAdmin) return NOT_ADMIN;
    // Nobody is made less: a group always has somebody who runs it.
    if ((await call.readJson()).role !== 'admin') return refuse(400, 'BAD_ROLE');
    groups.makeAdmin(place.group.id, userId);
    return ok({ member: memberOf(place.group.id, userId) });
  });

  router.signedIn('DELETE', '/api/groups/:id/members/:userId', (call) => {
    const place = enter(call);
    const userId = call.params.userId ?? '';
    if (!place || !groups.member(place.group.id, userId)) return NOT_FOUND;
    if (!place.isAdmin) return NOT_ADMIN;
    takeOut(place.group.id, userId, 'member_removed');
    return ok();
  });

  function memberOf(groupId: string, userId: string) {
    const member = groups.member(groupId, userId);
    return member && toWireMember(member);
  }

  function takeOut(groupId: string, userId: string, event: 'member_left' | 'member_removed'): void {
    const everyone = idsOfMembers(groupId);
    const username = users.byId(userId)?.username ?? '';
    const heir = together(() => {
      groups.leave(groupId, userId);
      messages.forgetUnread(groupId, userId);
      return groups.ensureAdmin(groupId);
    });
    events.messaging(everyone, event, { group_id: groupId, user_id: userId, username });
    onMembersChange(groupId);
    const group = heir && groups.byId(groupId);
    if (group) tellWhole(group, [heir]);
  }
}

function readName({ name }: Record<string, unknown>): string {
  return textOf(name).slice(0, MAX_NAME_LENGTH);
}

function readDescription({ description }: Record<string, unknown>): string | null {
  return textOf(description).slice(0, MAX_DESCRIPTION_LENGTH) || null;
}
