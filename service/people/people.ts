/*
 * Builds the picture one user gets of another and pushes changes of it to connected clients.
 * createPeople holds the shared logic over users, contacts and presence, while addPeopleCalls puts
 * signed-in HTTP calls on top of it. A call looks a user up, passes the record with the viewer's
 * id through profile, and wraps the result in an answer. Presence is asked for anew on each use
 * and not kept here.
 */
import type { Contacts, Messages, User, Users } from '../data';
import { ok, type Router, refuse } from '../http';
import type { Events, PresenceBook } from '../sockets';
import type { Pictures } from './pictures';

/**
 * A larger limit in a search is cut down to this, whereas the two limits below refuse the request.
 */
const MAX_SEARCH_RESULTS = 50;
const MAX_BATCH_USERS = 100;
const MAX_PRESENCE_NAMES = 50;

interface Needs {
  users: Users;
  contacts: Contacts;
  messages: Messages;
  pictures: Pictures;
  presence: PresenceBook;
  events: Events;
}

export type People = ReturnType<typeof createPeople>;

/** What people learn of each other. */
export function createPeople(needs: Needs) {
  const { users, contacts, messages, pictures, presence, events } = needs;

  // Reads the state at the moment of the call, so call it after the change it should report. An id
  // without a user is still told about, with an empty username.
  function tellPresence(userId: string, receivers: string[]): void {
    const { isOnline, active } = presence.of(userId);
    events.calls(receivers, 'user_status_changed', {
      user_id: userId,
      username: users.byId(userId)?.username ?? '',
      is_online: isOnline,
      active,
    });
  }

  return {
    tellPresence,

    /** People who just got to know each other see at once who is there. */
    introduce(newcomer: string, others: string[]): void {
      // Both directions are needed. With newcomer A and others B and C, one event tells B and C
      // about A, then two events tell A about B and about C.
      tellPresence(newcomer, others);
      for (const id of others) tellPresence(id, [newcomer]);
    },

    /** A person as others see them. */
    profile(user: User, viewerId: string) {
      return {
        id: user.id,
        username: user.username ?? '',
        display_name: user.display_name,
        profile_picture_url: pictures.addressOf(user.picture_id),
        preferred_language: user.preferred_language,
        is_online: presence.of(user.id).isOnline,
        lastSeen: toTimeText(user.last_seen_at),
        isContact: contacts.has(viewerId, user.id),
      };
    },

    /** Tells everybody who knows this person, and their own other windows. */
    announceProfile(userId: string): void {
      const user = users.byId(userId);
      if (!user) return;
      messages.touchConversationsOf(userId);
      // One payload goes to all receivers, so it can't hold anything that depends on the viewer,
      // such as isContact in profile.
      events.messaging([userId, ...contacts.acquaintances(userId)], 'user_profile_updated', {
        user_id: user.id,
        username: user.username ?? '',
        display_name: user.display_name,
        profile_picture_url: pictures.addressOf(user.picture_id),
        preferred_language: user.preferred_language,
      });
    },
  };
}

interface CallNeeds {
  users: Users;
  people: People;
  presence: PresenceBook;
}

export function addPeopleCalls(router: Router, { users, people, presence }: CallNeeds): void {
  router.signedIn('GET', '/api/users/search', ({ user, query }) => {
    // A missing limit gives 10 and a limit of 200 gives 50. A limit of 0 stays 0, because
    // wholeNumber accepts it.
    const limit = Math.min(wholeNumber(query.get('limit'), 10), MAX_SEARCH_RESULTS);
    const offset = wholeNumber(query.get('offset'), 0);
    const found = users.search(user.id, (query.get('q') ?? '').trim(), limit, offset);
    return ok({
      data: found.users.map((one) => people.profile(one, user.id)),
      pagination: { offset, limit, total: found.total },
    });
  });

  router.signedIn('POST', '/api/users/batch', async ({ user, readJson }) => {
    const { user_ids: ids } = await readJson();
    if (!Array.isArray(ids) || ids.length > MAX_BATCH_USERS) return refuse(400, 'BAD_USER_IDS');
    // Ids that match nobody drop out, so the result can be shorter than the request: clients must
    // match by id, not by position.
    const found = ids.flatMap((id) => users.byId(String(id)) ?? []);
    return ok({ data: found.map((one) => people.profile(one, user.id)) });
  });

  router.signedIn('GET', '/api/users/presence/bulk', ({ query }) => {
    // Splitting an empty text gives one empty name, which the filter removes. "ana,,bea" gives two
    // names.
    const names = (query.get('usernames') ?? '').split(',').filter(Boolean);
    if (names.length > MAX_PRESENCE_NAMES) return refuse(400, 'TOO_MANY_USERNAMES');
    // Keyed by the name as it was asked. Unknown names are left out, and a repeated name ends up
    // as one entry.
    const entries = names.flatMap((name) => {
      const one = users.byUsername(name);
      if (!one) return [];
      const { isOnline } = presence.of(one.id);
      return [[name, { isOnline, lastSeen: toTimeText(one.last_seen_at) }]];
    });
    return ok({ data: { presence: Object.fromEntries(entries) } });
  });

  router.signedIn('GET', '/api/users/presence', ({ user }) => {
    const lastSeen = toTimeText(user.last_seen_at);
    // A user who was never seen has no last time, so the creation time stands in here while
    // lastSeen stays null.
    const updatedAt = toTimeText(user.last_seen_at ?? user.created_at);
    return ok({ data: { isOnline: presence.of(user.id).isOnline, lastSeen, updatedAt } });
  });

  // The same as a window's word on the calls socket, for a client without one.
  router.signedIn('POST', '/api/users/presence', async ({ user, session, readJson }) => {
    const { isOnline } = await readJson();
    if (typeof isOnline !== 'boolean') return refuse(400, 'BAD_PRESENCE');
    presence.announce(user.id, session.id, { isOnline });
    return ok();
  });

  router.signedIn('GET', '/api/users/by-id/:id', ({ user, params }) =>
    showProfile(users.byId(params.id ?? ''), user),
  );
  // This pattern also fits fixed paths such as /api/users/search. Keep it after them, in case the
  // router takes the first match.
  router.signedIn('GET', '/api/users/:username', ({ user, params }) =>
    showProfile(users.byUsername(params.username ?? ''), user),
  );

  function showProfile(one: User | undefined, viewer: User) {
    return one ? ok({ data: people.profile(one, viewer.id) }) : refuse(404, 'NOT_FOUND');
  }
}

/**
 * Compares with null rather than testing for truth, so that a time of 0 would still become a date.
 */
function toTimeText(time: number | null): string | null {
  return time === null ? null : new Date(time).toISOString();
}

/**
 * parseInt gives NaN for a missing or wordy text, and NaN >= 0 is false, so these take the
 * fallback just as "-5" does. "20abc" is read as 20.
 */
function wholeNumber(text: string | null, fallback: number): number {
  const number = Number.parseInt(text ?? '', 10);
  return number >= 0 ? number : fallback;
}
