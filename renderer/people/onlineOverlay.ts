import { asRecord, readText } from '../core/net';
import { serviceNow } from '../core/times';
import type { Contact } from './contact';

/** Who is online now. Lists of people come without it, so it is laid over them. */
export interface OnlineOverlay {
  ids: ReadonlySet<string>;
  /** In lower case. */
  usernames: ReadonlySet<string>;
}

/** In the order in which they count. The service's own client has given ids several names. */
const ID_NAMES = ['odooId', 'odoo_id', 'odoo_user_id', 'userId', 'user_id', 'id'];

/** Somebody who is there but looks at something else counts as offline. */
export function readOnlineUsers(users: unknown[]): OnlineOverlay {
  const present = users.map(asRecord).filter((user) => user.active !== false);
  const idsOf = (user: Record<string, unknown>) =>
    ID_NAMES.flatMap((name) => readText(user, name) ?? []);
  return {
    ids: new Set(present.flatMap(idsOf)),
    usernames: new Set(present.flatMap((user) => readText(user, 'username')?.toLowerCase() ?? [])),
  };
}

export function withPresence(
  overlay: OnlineOverlay,
  person: { id: string; username?: string; isOnline: boolean },
): OnlineOverlay {
  const { id, username, isOnline } = person;
  return {
    ids: withMember(overlay.ids, id, isOnline),
    usernames: username
      ? withMember(overlay.usernames, username.toLowerCase(), isOnline)
      : overlay.usernames,
  };
}

/** Always a new set, so that whoever looks at the old one sees a change. */
export function withMember(
  set: ReadonlySet<string> | null,
  value: string,
  isIn: boolean,
): ReadonlySet<string> {
  const changed = new Set(set);
  if (isIn) changed.add(value);
  else changed.delete(value);
  return changed;
}

export function applyOnlineOverlay(list: Contact[], overlay: OnlineOverlay | null): Contact[] {
  if (!overlay) return list;
  return list.map((contact) => {
    const isOnline =
      [contact.odooId, contact.id, contact.userId].some((id) => id && overlay.ids.has(id)) ||
      overlay.usernames.has(contact.username.toLowerCase());
    const hasLeft = contact.isOnline && !isOnline;
    return { ...contact, isOnline, lastSeen: hasLeft ? new Date(serviceNow()) : contact.lastSeen };
  });
}

/** Who has an id is known by that: a name may have been somebody else's before. */
export function isConversationOnline(
  row: { id?: string | null; user_id?: string | null; username?: string | null },
  overlay: OnlineOverlay | null,
): boolean {
  if (!overlay) return false;
  if (row.user_id) return overlay.ids.has(row.user_id);
  return overlay.ids.has(row.id ?? '') || overlay.usernames.has(row.username?.toLowerCase() ?? '');
}
