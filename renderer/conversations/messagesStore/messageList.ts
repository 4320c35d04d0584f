import type { MessageRow } from '../../../bridge';
import type { MessagesData } from './messagesState';

type Loaded = Pick<MessagesData, 'messages' | 'hasMoreMessages'>;

/** By the time of sending; of the same time, the later arrival comes later. */
export function insertBySentAt(messages: MessageRow[], added: MessageRow[]): MessageRow[] {
  return [...messages, ...added].sort((one, other) => one.sent_at - other.sent_at);
}

/** Leaves out what was deleted and what is there already. */
export function addMessagesToState(state: Loaded, added: MessageRow[]): Loaded {
  const { messages, hasMoreMessages } = state;
  const known = new Set(messages.map(({ id }) => id));
  // What is older than all that is loaded comes with its own page. Shown now, it would count as one
  // of the loaded ones, and the next page would begin too late.
  const oldest = hasMoreMessages ? messages[0]?.sent_at : undefined;
  const fresh = added.filter(
    ({ id, deleted_at, sent_at }) => !deleted_at && !known.has(id) && sent_at >= (oldest ?? 0),
  );
  return fresh.length > 0 ? { ...state, messages: insertBySentAt(messages, fresh) } : state;
}

export function addToOpenConversation(state: MessagesData, message: MessageRow): Loaded {
  const isOpen = state.currentConversation?.id === message.conversation_id;
  return isOpen ? addMessagesToState(state, [message]) : state;
}

/** The same list when there is nothing to change, so that nothing is drawn again. */
export function changeMessage(
  messages: MessageRow[],
  id: string,
  changes: Partial<MessageRow>,
): MessageRow[] {
  return changeMessages(messages, new Map([[id, changes]]));
}

export function changeMessages(
  messages: MessageRow[],
  changes: ReadonlyMap<string, Partial<MessageRow>>,
): MessageRow[] {
  const isOutdated = (message: MessageRow) =>
    Object.entries(changes.get(message.id) ?? {}).some(
      ([column, value]) => message[column as keyof MessageRow] !== value,
    );
  if (!messages.some(isOutdated)) return messages;
  const changed = messages.map((message) =>
    isOutdated(message) ? { ...message, ...changes.get(message.id) } : message,
  );
  const isMoved = [...changes.values()].some(({ sent_at }) => sent_at !== undefined);
  return isMoved ? insertBySentAt(changed, []) : changed;
}

export function withoutMessage(messages: MessageRow[], id: string): MessageRow[] {
  return messages.filter((message) => message.id !== id);
}
