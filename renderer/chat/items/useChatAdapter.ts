import i18next from 'i18next';
import { useMemo, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import {
  senderPreferredLanguage,
  useMessagesStore,
  useShownMessages,
  withUploads,
} from '../../conversations';
import { showErrorNotice } from '../../core/notices';
import { useGroupPeople } from '../../people';
import { MessagesDatabase } from '../../store';
import type { ChatAdapter, ChatCapabilities, ChatItem, ConversationItem } from '../types';
import { type AuthorNames, toChatItem } from './conversationItem';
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

/** Where the person can no longer write to anybody. */
const CLOSED_CAPABILITIES: ChatCapabilities = { ...CHAT_CAPABILITIES, reply: false, edit: false };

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
  isClosed = false,
): ConversationAdapter {
  const receiver = target || conversationId;
  const { items, getById, names } = useItems(conversationId, isGroup);
  const typingNames = useTypingNames(isGroup, receiver, myId, names);
  const { typed: onTyping, end: endTyping } = useTypingSignals(isGroup, receiver, myId);
  const actions = useMemo(
    () => createActions(isGroup, receiver, endTyping),
    [isGroup, receiver, endTyping],
  );

  return useMemo(
    () => ({
      myId,
      capabilities: isClosed ? CLOSED_CAPABILITIES : CHAT_CAPABILITIES,
      items,
      typingNames,
      onTyping,
      canWrite: true,
      getById,
      ...actions,
    }),
    [myId, isClosed, items, typingNames, onTyping, getById, actions],
  );
}

function useItems(conversationId: string, isGroup: boolean) {
  const loaded = useShownMessages();
  const uploads = useMessagesStore((state) => state.uploads);
  const conversations = useMessagesStore((state) => state.conversations);
  const [list] = useState(createItemList);

  const messages = useMemo(() => {
    // The store still holds those of the last conversation when another one is first drawn.
    const isOwn = (loaded[0]?.conversation_id ?? conversationId) === conversationId;
    return withUploads(isOwn ? loaded : [], uploads);
  }, [loaded, uploads, conversationId]);

  const authorIds = useMemo(() => {
    const others = isGroup ? messages.filter(({ is_local }) => is_local !== 1) : [];
    return [...new Set(others.map(({ sender_id }) => sender_id))].sort();
  }, [messages, isGroup]);
  const members = useGroupPeople(isGroup ? conversationId : '', authorIds);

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

    async findStored(id) {
      const row = await MessagesDatabase.getInstance().getMessageById(id);
      if (!row || row.deleted_at) return undefined;
      return toChatItem(row, (userId) => {
        const chat = store().conversations.find(({ user_id }) => user_id === userId);
        return chat?.display_name || undefined;
      });
    },

    async send(text, { replyToId, linkPreview }) {
      endTyping();
      const { sendGroupMessage, sendMessage } = store();
      const send = isGroup ? sendGroupMessage : sendMessage;
      return { ok: (await send(receiver, text, replyToId, linkPreview)) !== null };
    },

    async edit(id, text) {
      endTyping();
      const isDone = await store().editMessage(id, text);
      if (!isDone) showErrorNotice(i18next.t('meetings.errors.updateFailed'));
      return { ok: isDone };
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
      const result = await translateTextMessage(row, language, await senderPreferredLanguage(row));
      if (!result.ok) return { ok: false, reason: result.motivo };
      await store().storeTranslation(row, { text: result.texto, language });
      return { ok: true };
    },
  } satisfies Partial<ChatAdapter>;
}
