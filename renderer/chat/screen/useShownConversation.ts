/*
 * Gathers what is known of one conversation from the route's path and state and from the stores.
 * The id is settled first, because whether it is a group and who the other person is are parsed
 * from it; the name and the contact are then looked up with those results. Being subscribed to the
 * stores, it runs again when one of the selected values changes.
 */
import { useMemo } from 'react';
import { useLocation, useParams } from 'react-router';
import { useMessagesStore } from '../../conversations';
import type { ChatRouteState } from '../../core/chatRouteState';
import { AuthStore } from '../../core/session';
import { ContactsStore, GroupsStore, isConversationOnline } from '../../people';
import { parseConversationRoute, resolveChatContact } from './conversationRoute';

/** What is known of the conversation that the route leads to. */
export function useShownConversation() {
  const { conversationId: idInPath } = useParams();
  const state = useLocation().state as Partial<ChatRouteState> | null;
  const myId = AuthStore(({ user }) => user?.id ?? '');
  const groups = GroupsStore((store) => store.groups);
  const contacts = ContactsStore((store) => store.contacts);
  const overlay = ContactsStore((store) => store.presenciaEnLinea);
  const conversations = useMessagesStore((store) => store.conversations);

  // The path wins over the state. With neither, the id is an empty string and not undefined.
  const conversationId = idInPath || state?.conversationId || '';
  const groupIds = groups.map(({ id }) => id);
  const { isGroup, userId } = parseConversationRoute(conversationId, state, myId, groupIds);
  const currentGroup = isGroup ? groups.find(({ id }) => id === conversationId) : undefined;
  // A contact may be meant by either of its two ids, so both are compared.
  const known = contacts.find((one) => [one.userId, one.odooId].includes(userId))?.username;
  // A group may have got another name since somebody was led here.
  const username = currentGroup?.name || state?.username || (!isGroup && known) || '';
  const contact = useMemo(
    () => resolveChatContact(contacts, conversations, { userId, username, isGroup }),
    [contacts, conversations, userId, username, isGroup],
  );
  const isOnline = isConversationOnline({ user_id: userId, id: conversationId, username }, overlay);
  return {
    conversationId,
    isGroup,
    userId,
    username,
    myId,
    contact,
    currentGroup,
    isOnline: isOnline || (contact?.isOnline ?? false),
    sugerirLlamada: state?.sugerirLlamada,
  };
}

export type ShownConversation = ReturnType<typeof useShownConversation>;
