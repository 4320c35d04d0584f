import type { ConversationSummary } from '../../conversations';
import type { ChatRouteState } from '../../core/chatRouteState';
import { resolveAvatarUrl } from '../../core/net';
import type { Contact } from '../../people';
import { unknownName } from '../../store';

/** Who is on the other side. */
export interface Peer {
  isGroup: boolean;
  /** The other person's id, or the group's; empty when nothing tells it. */
  userId: string;
}

/** What the way here said counts more than what the id looks like. */
export function parseConversationRoute(
  conversationId: string,
  state: Partial<ChatRouteState> | null,
  myId: string,
  groupIds: readonly string[],
): Peer {
  const parts = conversationId.split('_');
  const isGroup = state?.isGroup ?? (parts.length !== 2 || groupIds.includes(conversationId));
  const otherId = isGroup ? conversationId : parts.find((part) => part !== myId);
  return { isGroup, userId: state?.userId || otherId || '' };
}

/** All that is known here of the other person. Nothing for groups, nor without any sign of them. */
export function resolveChatContact(
  contacts: readonly Contact[],
  conversations: readonly ConversationSummary[],
  { userId, username, isGroup }: Peer & { username: string },
): Contact | undefined {
  if (isGroup) return undefined;
  // By name only where there is no id: somebody else may have taken a name that a person gave up.
  const isMeant = (ids: (string | undefined)[], name: string) =>
    userId ? ids.includes(userId) : name.toLowerCase() === username.toLowerCase();
  if (!userId && !username) return undefined;
  const contact = contacts.find((one) => isMeant([one.userId, one.odooId], one.username));
  if (contact) return contact;

  const people = conversations.filter((row) => !row.is_group && !row.is_meeting);
  const row = people.find((one) => isMeant([one.user_id], one.username));
  if (row) {
    return {
      id: row.user_id,
      userId: row.user_id,
      odooId: row.user_id,
      username: (row.username === unknownName() && username) || row.username,
      displayName: row.display_name ?? undefined,
      avatarUrl: resolveAvatarUrl(row.avatar_url || row.avatar),
      preferredLanguage: row.preferred_language ?? '',
      isOnline: row.isOnline ?? false,
      isContact: false,
    };
  }
  if (!username) return undefined;
  const id = userId;
  return { id, userId, odooId: userId, username, preferredLanguage: '', isOnline: false };
}
