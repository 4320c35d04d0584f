import i18next from 'i18next';
import { currentAccountId } from '../../../core/session';
import { directPeer, type IncomingChatMessage, messageNotification } from '../../messages';

/** Tells the person of a message; whether they see it anyway is known to who shows the notice. */
export function notifyOfMessage(
  message: IncomingChatMessage,
  currentConversationId: string | null,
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
  });
}

function textOf({ type, text }: IncomingChatMessage, name: string): string {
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
      return text;
  }
}
