import type { ParseKeys } from 'i18next';
import type { ConversationSummary } from '../../conversations';
import { foldForSearch } from '../../core/helpers';
import { type Contact, isConversationOnline, type OnlineOverlay } from '../../people';
import { localizeLastMessage } from './localizeLastMessage';

/** A conversation with what is known about its person. */
export interface ListedConversation extends ConversationSummary {
  isOnline: boolean;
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
  contacts: Contact[],
  overlay: OnlineOverlay | null,
): ListedConversation[] {
  const findContact = createContactFinder(contacts);
  return conversations.map((row) => {
    if (row.is_group) {
      return {
        ...row,
        isOnline: false,
        display_name: row.username,
        avatar_url: row.avatar_url || row.avatar,
      };
    }
    const contact = findContact(row);
    return {
      ...row,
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
  const wanted = foldForSearch(search.trim());
  const { username, display_name: name, last_message: message } = row;
  return [username, name, message, message && localizeLastMessage(message)].some((text) =>
    foldForSearch(text).includes(wanted),
  );
}

export function conversationName({ display_name: name, username }: ConversationSummary): string {
  return name || username;
}

export function conversationPath(row: ConversationSummary): string {
  return row.is_meeting && row.meeting_id ? `/meetings/${row.meeting_id}/chat` : `/chat/${row.id}`;
}

/** By id or by user name, whichever leads to the contact that stands first in the list. */
function createContactFinder(contacts: Contact[]) {
  const places = { ids: new Map<string, number>(), names: new Map<string, number>() };
  const note = (map: Map<string, number>, key: string | undefined, place: number) => {
    if (key && !map.has(key)) map.set(key, place);
  };
  contacts.forEach(({ userId, id, username }, place) => {
    note(places.ids, userId, place);
    note(places.ids, id, place);
    note(places.names, toNameKey(username), place);
  });
  return ({ user_id: id, username }: ConversationSummary): Contact | undefined => {
    const found = [places.ids.get(id), places.names.get(toNameKey(username))];
    return contacts[Math.min(...found.map((place) => place ?? contacts.length))];
  };
}

function toNameKey(username: string | null | undefined): string {
  return (username ?? '').trim().toLowerCase();
}
