import type { ParseKeys } from 'i18next';
import type { ConversationSummary } from '../../conversations';
import { foldForSearch } from '../../core/helpers';
import {
  type Contact,
  contactUserId,
  isConversationOnline,
  type OnlineOverlay,
  soughtName,
  strangerHandle,
} from '../../people';
import { unknownName } from '../../store';
import { localizeLastMessage } from './localizeLastMessage';

/** A conversation with what is known about its person. */
export interface ListedConversation extends ConversationSummary {
  isOnline: boolean;
  /** Tells a stranger from a contact of the same name. */
  handle?: string;
}

export type ConversationFilter = 'todos' | 'chats' | 'grupos' | 'reuniones';

export const FILTERS: { value: ConversationFilter; key: ParseKeys }[] = [
  { value: 'todos', key: 'conversations.filter.all' },
  { value: 'chats', key: 'conversations.filter.chats' },
  { value: 'grupos', key: 'conversations.filter.groups' },
  { value: 'reuniones', key: 'conversations.filter.meetings' },
];

/** Conversations carry only the names of the time of their messages; people change theirs. */
export function completeConversations(
  conversations: ConversationSummary[],
  /** Null as long as they are not known. */
  contacts: readonly Contact[] | null,
  overlay: OnlineOverlay | null,
): ListedConversation[] {
  const findContact = createContactFinder(contacts ?? []);
  return conversations.map((row) => {
    if (row.is_group || row.is_meeting) {
      return {
        ...row,
        isOnline: false,
        display_name: row.username,
        avatar_url: row.avatar_url || row.avatar,
      };
    }
    const contact = findContact(row);
    const { user_id: userId, username } = row;
    const stranger = { userId, username, name: conversationName(row) };
    return {
      ...row,
      handle: contact ? undefined : strangerHandle(stranger, contacts),
      isOnline: isConversationOnline(row, overlay) || Boolean(contact?.isOnline),
      // The stored name stands until the contacts are there, and wherever they don't know the person.
      display_name: contact?.displayName || contact?.username || conversationName(row),
      // Whoever took their picture away has none, whatever was stored with their messages.
      avatar_url: contact ? contact.avatarUrl : row.avatar_url || row.avatar,
      preferred_language: contact?.preferredLanguage,
    };
  });
}

export function conversationFilter(row: ConversationSummary, filter: ConversationFilter): boolean {
  switch (filter) {
    case 'chats':
      return !row.is_group && !row.is_meeting;
    case 'grupos':
      return Boolean(row.is_group);
    case 'reuniones':
      return Boolean(row.is_meeting);
    default:
      return true;
  }
}

export function matchesConversationSearch(row: ConversationSummary, search: string): boolean {
  const wanted = foldForSearch(soughtName(search));
  const { username, display_name: name, last_message: message } = row;
  return [username, name, message, message && localizeLastMessage(message)].some((text) =>
    foldForSearch(text).includes(wanted),
  );
}

/** A deleted account has left no name. */
export function conversationName(row: ConversationSummary): string {
  return row.display_name || row.username || (row.is_group ? '' : unknownName());
}

export function conversationPath(row: ConversationSummary): string {
  return row.is_meeting && row.meeting_id ? `/meetings/${row.meeting_id}/chat` : `/chat/${row.id}`;
}

/** By name only where there is no id: somebody else may have taken a name that a person gave up. */
function createContactFinder(contacts: readonly Contact[]) {
  // Who stands twice in the list counts as the first tells.
  const lastFirst = contacts.toReversed();
  const byId = new Map(lastFirst.map((contact) => [contactUserId(contact), contact]));
  const byName = new Map(lastFirst.map((contact) => [toNameKey(contact.username), contact]));
  return ({ user_id: id, username }: ConversationSummary): Contact | undefined =>
    id ? byId.get(id) : byName.get(toNameKey(username));
}

function toNameKey(username: string | null | undefined): string {
  return (username ?? '').trim().toLowerCase();
}
