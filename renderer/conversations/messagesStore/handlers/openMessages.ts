import type { MessageRow } from '../../../../bridge';
import { isWindowActive } from '../../../core/helpers';
import { currentAccountId } from '../../../core/session';
import { directPeer, type IncomingChatMessage, messagesService } from '../../messages';
import type { ConversationSummary } from '../conversationSummary';
import { addMessagesToState } from '../messageList';
import type { HandlerNeeds } from './needs';

/** As many as a conversation shows when it is opened. */
const MOST_AT_ONCE = 50;

/** Adds what has just been stored to the conversation on the screen, where the person reads it. */
export async function showInOpenConversation(
  { get, set }: HandlerNeeds,
  messages: IncomingChatMessage[],
): Promise<void> {
  const { currentConversation: open } = get();
  if (!open) return;
  const own = messages.filter((message) => belongsTo(open, message));
  if (own.length === 0) return;
  const isStillOpen = () => get().currentConversation?.id === open.id;

  if (own.length > MOST_AT_ONCE) {
    await get().loadMessages(open.id, false);
  } else {
    const rows: MessageRow[] = [];
    for (const { id } of own) {
      const row = await messagesService.getMessage(id);
      if (row) rows.push(row);
    }
    set((state) => (isStillOpen() ? addMessagesToState(state, rows) : state));
  }

  const isFromOthers = own.some(({ sender_id }) => sender_id !== currentAccountId());
  if (isFromOthers && isWindowActive() && isStillOpen()) {
    await get().markConversationAsRead(open.id);
  }
}

function belongsTo(open: ConversationSummary, message: IncomingChatMessage): boolean {
  if (message.group_id) return open.id === message.group_id;
  const peer = directPeer(message, currentAccountId());
  if (!peer) return false;
  return open.id === peer.conversationId || open.user_id === peer.otherUserId;
}
