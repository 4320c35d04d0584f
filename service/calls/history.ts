import { type CallRow, type Calls, shownName, type User, type Users } from '../data';
import { ok, type Router, refuse } from '../http';
import type { Pictures } from '../people';

const PAGE_SIZE = 25;
const MAX_PAGE_SIZE = 100;

interface Needs {
  users: Users;
  calls: Calls;
  pictures: Pictures;
}

export function addCallHistoryRequests(router: Router, { users, calls, pictures }: Needs): void {
  router.signedIn('GET', '/api/calls/history', ({ user, query }) => {
    const wanted = Number.parseInt(query.get('limit') ?? '', 10);
    const limit = wanted > 0 ? Math.min(wanted, MAX_PAGE_SIZE) : PAGE_SIZE;
    const cursor = query.get('cursor');
    const before = cursor ? readCursor(cursor) : null;
    if (cursor && !before) return refuse(400, 'BAD_CURSOR');
    const found = calls.history({
      user: user.id,
      // One more tells whether there is another page.
      limit: limit + 1,
      before,
      type: query.get('type'),
      status: query.get('status'),
      from: readTime(query.get('from')),
      to: readTime(query.get('to')),
    });
    const page = found.slice(0, limit);
    const last = found.length > limit ? page.at(-1) : undefined;
    return ok({
      calls: page.map((call) => toEntry(call, user)),
      limit,
      next_cursor: last ? `${last.created_at}.${last.id}` : '',
    });
  });

  function toEntry(call: CallRow, viewer: User) {
    const isGroup = call.group_id !== null;
    const end = call.ended_at ?? Date.now();
    return {
      id: call.id,
      type: call.type,
      status: call.status,
      is_group: isGroup,
      group_id: call.group_id,
      outgoing: call.caller_id === viewer.id,
      created_by: toPerson(call.caller_id),
      with: call.callee_id
        ? toPerson(call.callee_id)
        : call.title && { id: '', name: call.title, avatar_url: null },
      participants: isGroup ? calls.people(call.id).map(toPerson) : [],
      translated: call.is_translated === 1,
      created_at: new Date(call.created_at).toISOString(),
      answered_at: call.answered_at && new Date(call.answered_at).toISOString(),
      duration_seconds: call.answered_at ? Math.round((end - call.answered_at) / 1000) : 0,
    };
  }

  function toPerson(id: string) {
    const user = users.byId(id);
    return {
      // Nobody can write to a telephone.
      id: user?.id ?? '',
      name: shownName(user),
      avatar_url: pictures.addressOf(user?.picture_id ?? null),
    };
  }
}

function readCursor(cursor: string): Pick<CallRow, 'id' | 'created_at'> | null {
  const [, time, id] = /^(\d{1,15})\.([\w-]+)$/.exec(cursor) ?? [];
  return time && id ? { created_at: Number(time), id } : null;
}

/** A time as text or in milliseconds; anything else sets no limit. */
function readTime(text: string | null): number | null {
  const time = text && /^\d+$/.test(text) ? Number(text) : Date.parse(text ?? '');
  return Number.isFinite(time) ? time : null;
}
