import type { MessageRow } from '../../../../bridge';
import type { ConversationSummary } from '../../conversationSummary';
import { messagesService } from '../../messages';
import { addMessagesToState, changeMessage, changeMessages } from '../messageList';
import type { SetState } from '../messagesState';
import type { HandlerNeeds } from './needs';

/** As many as a conversation shows when it is opened. */
const MOST_AT_ONCE = 50;

/** Adds what has just been stored to the conversation on the screen. */
export async function showInOpenConversation(
  { get, set }: HandlerNeeds,
  messages: MessageRow[],
): Promise<void> {
  const { currentConversation: open } = get();
  if (!open) return;
  const own = messages.filter((message) => belongsTo(open, message));
  if (own.length === 0) return;
  const isStillOpen = () => get().currentConversation?.id === open.id;

  if (own.length > MOST_AT_ONCE) {
    await get().loadMessages(open.id, false);
  } else {
    // Those that a synchronisation brought get the cards of their links only now.
    const cards = new Map(own.map(({ id, link_preview }) => [id, { link_preview }]));
    set((state) => {
      if (!isStillOpen()) return state;
      return addMessagesToState({ ...state, messages: changeMessages(state.messages, cards) }, own);
    });
  }
}

/** Their own words are on the screen by then. */
export async function showTranslation(set: SetState, message: MessageRow): Promise<void> {
  const translation = await messagesService.translateReceived(message);
  if (!translation) return;
  set(({ messages }) => ({ messages: changeMessage(messages, message.id, translation) }));
}

export function belongsTo(open: ConversationSummary, message: MessageRow): boolean {
  const { conversation_id, group_id, is_local, receiver_id, sender_id } = message;
  if (open.id === conversation_id) return true;
  return !group_id && open.user_id === (is_local ? receiver_id : sender_id);
}
