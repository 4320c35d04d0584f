import i18next from 'i18next';
import { currentAccountId } from '../../../core/session';
import {
  directPeer,
  type IncomingChatMessage,
  inTurn,
  messageNotification,
  messagesService,
} from '../../messages';
import type { GetState } from '../messagesState';

type Told = Pick<
  IncomingChatMessage,
  | 'id'
  | 'type'
  | 'text'
  | 'sender_id'
  | 'sender_username'
  | 'receiver_id'
  | 'group_id'
  | 'group_name'
>;

/** Tells the person of a message; whether they see it anyway is known to who shows the notice. */
export function notifyOfMessage(
  message: Told,
  currentConversationId: string | null,
  insteadOf?: string,
): void {
  const myId = currentAccountId();
  const { sender_id: senderId, group_id: groupId } = message;
  if (!senderId || senderId === myId) return;
  const senderUsername = message.sender_username || i18next.t('chat.notification.unknownSender');
  void messageNotification.showMessageNotification({
    messageId: message.id,
    conversationId: groupId ?? directPeer(message, myId)?.conversationId ?? senderId,
    senderId,
    senderUsername,
    messageText: textOf(message, senderUsername),
    currentConversationId,
    isGroup: groupId !== null,
    groupId,
    groupName: message.group_name,
    insteadOf,
  });
}

/** The desktop goes on showing what was taken back: the unread message before it stands there in its place. */
export async function withdrawFromNotice(get: GetState, id: string): Promise<void> {
  const removed = await messagesService.getMessage(id);
  if (removed?.is_local !== 0) return;
  const { conversation_id, sent_at } = removed;
  // Of several that go at once, each finds what the one before it has left there.
  await inTurn(conversation_id, async () => {
    const messages = await messagesService.getMessages(conversation_id);
    const unread = messages.filter(({ is_local, read }) => !is_local && !read);
    const told = unread.findLast((message) => message.sent_at <= sent_at) ?? unread[0];
    // Without any, the chat's notice goes anyway.
    if (!told) return;
    const { conversations, currentConversation } = get();
    const chat = conversations.find((conversation) => conversation.id === conversation_id);
    const message = {
      ...told,
      type: told.message_type ?? 'text',
      group_id: told.group_id ?? null,
      sender_username: told.sender_username ?? null,
      group_name: (chat?.is_group && chat.username) || null,
    };
    notifyOfMessage(message, currentConversation?.id ?? null, id);
  });
}

function textOf({ type, text }: Told, name: string): string {
  switch (type as string) {
    case 'image':
      return i18next.t('chat.notification.image', { name });
    case 'video':
      return i18next.t('chat.notification.video', { name });
    case 'audio':
    case 'voice':
      return i18next.t('chat.notification.audio', { name });
    case 'document':
      return i18next.t('chat.notification.document', { name });
    default:
      return text || i18next.t('conversations.lastMessage.file');
  }
}
