/*
 * Connects the messaging socket to the store: it registers one handler per event and passes each
 * of them the same `needs`, through which it reads and changes the state. Direct and group events
 * share handlers where they mean the same. On a connection, `sayAgain` first retries the pending
 * messages and then repeats the unconfirmed ones. The function that registering returns takes the
 * listeners off and cancels what the helpers still have planned.
 */
import { refCountedSubscription } from '../../core/helpers';
import { logger } from '../../core/log';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { messagesService } from '../messages';
import { newMessage, pendingMessages } from './handlers/arrivals';
import { createCatchingUp } from './handlers/catchingUp';
import { messageDeleted, messageEdited, profileUpdated } from './handlers/edits';
import { createLastReads } from './handlers/lastReads';
import type { HandlerNeeds } from './handlers/needs';
import { fileExpired, groupDelivered, sendStatusUpdate, statusUpdate } from './handlers/receipts';
import { addMessagesToState } from './messageList';
import type { GetState, SetState } from './messagesState';

/** The window listens once, for as long as anybody wants it to. */
export function createSocketListeners(get: GetState, set: SetState): () => () => void {
  return refCountedSubscription(() => {
    logger.messaging.log('🔌 [MessagesStore] Registrando listeners...');
    const catchingUp = createCatchingUp(get);
    // One object for all handlers, so that they share a single `catchUp`, the one cancelled below.
    const needs = { get, set, catchUp: catchingUp.catchUp };
    const lastReads = createLastReads(needs);
    const remove = addListeners<MessagingEvents>(messagingSocketService, {
      ...listenersOf(needs),
      last_read_sync: lastReads.lastReadSync,
      last_read_update: lastReads.lastReadSync,
    });
    // What the service says first, above all the waiting messages, nobody has heard then.
    if (messagingSocketService.isConnected()) void messagingSocketService.forceReconnect();
    // The listeners go first, so that no new event can plan work after the two cancels.
    return () => {
      remove();
      catchingUp.cancel();
      lastReads.cancel();
      logger.messaging.log('🔌 [MessagesStore] Listeners removidos');
    };
  });
}

function listenersOf(needs: HandlerNeeds): Parameters<typeof addListeners<MessagingEvents>>[1] {
  // A refusal takes the same path as a confirmation and differs only in the status, so the message
  // stays in the conversation, marked as failed.
  const refused = (refusal: MessagingEvents['message_error']) => {
    logger.messaging.error('❌ [MessagesStore] El servidor rechazó un mensaje:', refusal);
    return sendStatusUpdate(needs, refusal, 'failed');
  };
  const accepted = (receipt: MessagingEvents['message_sent']) =>
    sendStatusUpdate(needs, receipt, 'sent');
  const arrived = (message: unknown) => newMessage(needs, message);
  const waited = (messages: unknown) => pendingMessages(needs, messages);
  return {
    new_message: arrived,
    group_message: arrived,
    pending_message: waited,
    pending_messages: waited,
    message_sent: accepted,
    group_message_sent: accepted,
    message_error: refused,
    group_message_error: refused,
    message_status_update: (update) => statusUpdate(needs, update),
    group_message_delivered: (receipt) => groupDelivered(needs, receipt),
    message_edited: (edit) => messageEdited(needs, edit),
    message_deleted: (deletion) => messageDeleted(needs, deletion),
    file_expired: (expiry) => fileExpired(needs, expiry),
    user_profile_updated: (profile) => profileUpdated(needs, profile),
    connect: () => sayAgain(needs),
  };
}

/** What the last connection may have lost. */
async function sayAgain({ get, set }: HandlerNeeds): Promise<void> {
  // The callback gets the pending messages, so the list and the previews can be brought up to date
  // from within the retry.
  await messagesService.retryPendingMessages((pending) => {
    const ids = new Set(pending.map(({ id }) => id));
    // Those that were further up than what is loaded come into sight.
    set((state) => {
      // Rows that are loaded already are taken out before they are added again, so that the list
      // holds the pending version of each and not two of them.
      const others = state.messages.filter(({ id }) => !ids.has(id));
      // With no conversation open the id is undefined and nothing matches; pending messages of
      // other conversations only have their previews refreshed.
      const open = pending.filter(
        ({ conversation_id }) => conversation_id === state.currentConversation?.id,
      );
      return addMessagesToState({ ...state, messages: others }, open);
    });
    // The set refreshes each conversation once: three pending messages in two conversations make
    // two refreshes. They are not awaited, so the sending doesn't wait for them.
    for (const id of new Set(pending.map(({ conversation_id }) => conversation_id))) {
      void get().refreshConversation(id);
    }
  });
  // Starts only when the retry has finished, and not at all if that throws.
  await messagesService.repeatUnconfirmed();
}
