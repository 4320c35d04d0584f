import { useLayoutEffect, useRef } from 'react';
import { type ConversationSummary, useMessagesStore } from '../../conversations';
import { isWindowActive } from '../../core/helpers';
import { logger } from '../../core/log';
import type { Peer } from './conversationRoute';

/** So long, whoever opens the same conversation again finds it as it is. */
const SAME_OPENING_MS = 100;

/** Of the conversation that was opened last, by its id. */
const conversationLoadsInFlight = new Map<string, Promise<void>>();

interface OpenedConversation extends Peer {
  conversationId: string;
  username: string;
  isOnline: boolean;
}

/** Makes this the window's open conversation, with its newest messages, as long as it is shown. */
export function useConversationOpening(conversation: OpenedConversation): void {
  const { conversationId, userId, username, isGroup, isOnline } = conversation;
  const openedId = useRef<string>(undefined);

  // Before the first picture, so that the messages are there with the next one.
  useLayoutEffect(() => {
    const summary: ConversationSummary = {
      id: conversationId,
      user_id: userId,
      username,
      is_group: isGroup,
      last_message: null,
      last_message_time: null,
      unread_count: 0,
      last_message_is_local: 0,
      last_message_delivered: 0,
      last_message_read: 0,
      isOnline,
    };
    const { setCurrentConversation } = useMessagesStore.getState();
    setCurrentConversation(summary);
    // One that is deleted from the list is still on the screen, and can be written to.
    const stopWatching = useMessagesStore.subscribe(({ currentConversation }) => {
      if (!currentConversation) setCurrentConversation(summary);
    });
    if (conversationId) void openConversation(conversationId, openedId.current === conversationId);
    openedId.current = conversationId;
    return () => {
      stopWatching();
      setCurrentConversation(null);
    };
  }, [conversationId, userId, username, isGroup, isOnline]);
}

function openConversation(id: string, isShownAlready: boolean): Promise<void> {
  const running = conversationLoadsInFlight.get(id);
  if (running) {
    logger.messaging.log('💬 [ChatScreen] Init ya en progreso para:', id);
    return running;
  }
  logger.messaging.log('💬 [ChatScreen] Cargando mensajes de:', id);
  // Whoever comes back from another conversation finds the messages of that one.
  conversationLoadsInFlight.clear();
  const forget = () => {
    if (conversationLoadsInFlight.get(id) === load) conversationLoadsInFlight.delete(id);
  };
  const load: Promise<void> = loadAndRead(id, isShownAlready).then((isShown) => {
    if (isShown) setTimeout(forget, SAME_OPENING_MS);
    else forget();
  });
  conversationLoadsInFlight.set(id, load);
  return load;
}

/** Answers whether the conversation is still there to be seen at the end. */
async function loadAndRead(id: string, isShownAlready: boolean): Promise<boolean> {
  const { loadMessages, markConversationAsRead } = useMessagesStore.getState();
  // What is shown already stays, with the place of whoever reads there.
  await loadMessages(id, !isShownAlready);
  if (useMessagesStore.getState().currentConversation?.id !== id) return false;
  // The other person coming and going is no sign that anybody looks at the window.
  if (!isShownAlready || isWindowActive()) await markConversationAsRead(id);
  return true;
}
