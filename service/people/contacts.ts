import type { Contacts, Users } from '../data';
import { ok, type Router, refuse, refuseInWords, type SignedInCall } from '../http';
import type { Events } from '../sockets';
import type { People } from './people';

const BLOCKS_PAGE_SIZE = 20;

interface Needs {
  users: Users;
  contacts: Contacts;
  people: People;
  events: Events;
}

/** The people whom someone keeps, and those whom they keep away. */
export function addContactCalls(router: Router, { users, contacts, people, events }: Needs): void {
  router.signedIn('GET', '/api/contacts', ({ user }) =>
    ok({
      data: contacts.of(user.id).map((entry) => ({
        id: entry.entry_id,
        created_at: new Date(entry.added_at).toISOString(),
        user: people.profile(entry, user.id),
      })),
    }),
  );

  router.signedIn('POST', '/api/contacts', async ({ user, readJson }) => {
    const other = users.byId(String((await readJson()).userId));
    if (!other || other.id === user.id) return refuseInWords(404, 'NOT_FOUND', 'noSuchPerson');
    if (contacts.has(user.id, other.id)) {
      return refuseInWords(409, 'ALREADY_CONTACT', 'alreadyContact');
    }
    const id = contacts.add(user.id, other.id);
    people.introduce(user.id, [other.id]);
    return ok({ data: { id, user: people.profile(other, user.id) } });
  });

  router.signedIn('DELETE', '/api/contacts/:id', ({ user, params }) =>
    contacts.remove(params.id ?? '', user.id) ? ok() : refuse(404, 'NOT_FOUND'),
  );

  for (const order of ['frequent', 'recent'] as const) {
    router.signedIn('GET', `/api/contacts/${order}`, ({ user, query }) => {
      const limit = Number.parseInt(query.get('limit') ?? '', 10) || 5;
      const partners = contacts.partners(user.id, order, limit);
      return ok({ data: partners.map((one) => people.profile(one, user.id)) });
    });
  }

  router.signedIn('GET', '/api/blocks', ({ user, query }) => {
    const page = Math.max(1, Number.parseInt(query.get('page') ?? '', 10) || 1);
    const offset = (page - 1) * BLOCKS_PAGE_SIZE;
    const { entries, total } = contacts.blocked(user.id, BLOCKS_PAGE_SIZE, offset);
    const blocked = entries.map((entry) => {
      const { id, username, display_name, profile_picture_url } = people.profile(entry, user.id);
      const blockedAt = new Date(entry.blocked_at).toISOString();
      return { user_id: id, username, display_name, profile_picture_url, blocked_at: blockedAt };
    });
    return ok({ blocked, page, total });
  });

  router.signedIn('POST', '/api/blocks', async (call) => {
    const other = users.byId(String((await call.readJson()).user_id));
    if (!other || other.id === call.user.id) return refuse(404, 'NOT_FOUND');
    contacts.block(call.user.id, other.id);
    return tellOwnWindows(call, 'user_blocked', other.id);
  });

  router.signedIn('DELETE', '/api/blocks/:userId', (call) => {
    const otherId = call.params.userId ?? '';
    contacts.unblock(call.user.id, otherId);
    return tellOwnWindows(call, 'user_unblocked', otherId);
  });

  function tellOwnWindows({ user }: SignedInCall, event: string, otherId: string) {
    events.calls([user.id], event, { user_id: otherId });
    return ok();
  }

  router.signedIn('GET', '/api/me/privacy', ({ user }) => ok({ hidden: user.is_hidden === 1 }));

  router.signedIn('PATCH', '/api/me/privacy', async ({ user, readJson }) => {
    const { hidden } = await readJson();
    if (typeof hidden !== 'boolean') return refuse(400, 'BAD_PRIVACY');
    users.update(user.id, { is_hidden: hidden ? 1 : 0 });
    return ok({ hidden });
  });
}
