import { useMemo, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { useMessagesStore } from '../../conversations';
import { useGroupPeople } from '../../people';
import type { ChatAdapter, ChatCapabilities, ChatItem, ConversationItem } from '../types';
import type { AuthorNames } from './conversationItem';
import { createItemList } from './itemList';
import { canDeleteMessageForEveryone, canEditMessage } from './timeRules';
import { translateTextMessage } from './translateTextMessage';
import { useTypingNames, useTypingSignals } from './typingSignals';

export const CHAT_CAPABILITIES: ChatCapabilities = {
  reply: true,
  translate: true,
  forward: true,
  edit: true,
  delete: true,
  deleteForEveryone: true,
  info: true,
  voice: true,
  attach: true,
  linkPreview: true,
};

export interface ConversationAdapter extends ChatAdapter {
  items: ConversationItem[];
  getById(id: string): ConversationItem | undefined;
}

/**
 * The open conversation for the chat view. `target` is the other person's id, or the group's; without
 * it the conversation's own id serves.
 */
export function useChatAdapter(
  conversationId: string,
  isGroup: boolean,
  myId: string,
  target?: string,
): ConversationAdapter {
  const receiver = target || conversationId;
  const { items, getById, names } = useItems(isGroup ? conversationId : null);
  const typingNames = useTypingNames(isGroup, receiver, myId, names);
  const { typed: onTyping, end: endTyping } = useTypingSignals(isGroup, receiver, myId);
  const actions = useMemo(
    () => createActions(isGroup, receiver, endTyping),
    [isGroup, receiver, endTyping],
  );

  return useMemo(
    () => ({
      myId,
      capabilities: CHAT_CAPABILITIES,
      items,
      typingNames,
      onTyping,
      canWrite: true,
      getById,
      ...actions,
    }),
    [myId, items, typingNames, onTyping, getById, actions],
  );
}

function useItems(groupId: string | null) {
  const messages = useMessagesStore((state) => state.messages);
  const conversations = useMessagesStore((state) => state.conversations);
  const [list] = useState(createItemList);

  const authorIds = useMemo(() => {
    const others = groupId ? messages.filter(({ is_local }) => is_local !== 1) : [];
    return [...new Set(others.map(({ sender_id }) => sender_id))].sort();
  }, [messages, groupId]);
  const members = useGroupPeople(groupId ?? '', authorIds);

  const names = useMemo((): AuthorNames => {
    const people = conversations.filter(({ is_group, is_meeting }) => !is_group && !is_meeting);
    const known = new Map(people.map(({ user_id, display_name }) => [user_id, display_name]));
    return (userId) => known.get(userId) || members.get(userId)?.display_name || undefined;
  }, [conversations, members]);
  const items = useMemo(() => list.update(messages, names), [list, messages, names]);
  return { items, getById: list.getById, names };
}

function createActions(isGroup: boolean, receiver: string, endTyping: () => void) {
  const store = () => useMessagesStore.getState();
  const rowOf = (item: ChatItem) => item.raw as MessageRow;

  return {
    canEdit: (item) => canEditMessage(rowOf(item), Date.now()),
    canDelete: () => true,

    async send(text, { replyToId, linkPreview }) {
      endTyping();
      const { sendGroupMessage, sendMessage } = store();
      const send = isGroup ? sendGroupMessage : sendMessage;
      return { ok: (await send(receiver, text, replyToId, linkPreview)) !== null };
    },

    async edit(id, text) {
      endTyping();
      return { ok: await store().editMessage(id, text) };
    },

    async remove(id) {
      const { messages, deleteMessageForEveryone, deleteMessageForMe } = store();
      const row = messages.find((message) => message.id === id);
      if (row && canDeleteMessageForEveryone(row, Date.now())) {
        return { ok: (await deleteMessageForEveryone(id)).success };
      }
      return { ok: await deleteMessageForMe(id) };
    },

    async translate(item, language) {
      const row = rowOf(item);
      const result = await translateTextMessage(row, language, row.detected_language);
      if (!result.ok) return { ok: false, reason: result.motivo };
      await store().updateMessage(row.id, {
        translated_text: result.texto,
        translated_to: language,
        translation_timestamp: Date.now(),
      });
      return { ok: true };
    },
  } satisfies Partial<ChatAdapter>;
}
