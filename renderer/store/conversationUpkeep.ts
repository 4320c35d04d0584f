import i18next from 'i18next';
import type { MessageRow, MessageType } from '../../bridge';
import { logger } from '../core/log';
import { accountDatabase } from './accountDatabase';
import { createDatabaseRequests } from './databaseRequests';

const { attempt } = createDatabaseRequests('MessagesDB');

const TYPE_LABELS: Partial<Record<MessageType, string>> = {
  image: '📷 Imagen',
  audio: '🎵 Audio',
  video: '🎥 Video',
  document: '📄 Documento',
  location: '📍 Ubicación',
};

/**
 * Brings the conversation of a new message up to date. Groups and meetings have no row there. A late
 * message becomes the preview, too: the list shows the newest one by itself.
 */
export async function updateConversationFromMessage(
  message: MessageRow,
  db = accountDatabase(),
): Promise<void> {
  const { conversation_id, sent_at, sender_username } = message;
  const isOfGroup = message.conversation_type === 'group' || Boolean(message.group_id);
  if (isOfGroup || conversation_id.startsWith('meeting_')) {
    logger.messaging.log('[MessagesDB] Mensaje sin conversación directa:', message.id);
    return;
  }
  const isOwn = message.is_local === 1;
  const unread = message.is_local === 0 && message.read === 0 ? 1 : 0;
  const preview = conversationPreviewText(message);
  const otherUserId = isOwn ? message.receiver_id : message.sender_id;
  const unknown = unknownName();
  const username = (!isOwn && sender_username) || unknown;
  // One statement: the first messages of a conversation may come together, and all of them count. One
  // that was deleted in the meantime, alone or with its conversation, brings nothing back.
  await attempt('Error actualizando la conversación', () =>
    db.run(
      `INSERT OR REPLACE INTO conversations
        (id, user_id, username, last_message, last_message_time, unread_count, is_group)
      SELECT ?, ?, ?, ?, ?, ?, 0
      WHERE EXISTS (SELECT 1 FROM messages WHERE id = ? AND deleted_at IS NULL)
      ON CONFLICT (id) DO UPDATE SET
        username = CASE username WHEN ? THEN excluded.username ELSE username END,
        last_message = excluded.last_message,
        last_message_time = excluded.last_message_time,
        unread_count = COALESCE(unread_count, 0) + excluded.unread_count`,
      [conversation_id, otherUserId, username, preview, sent_at, unread, message.id, unknown],
    ),
  );
}

/**
 * Leaves no mark of a deletion, so that its messages can come again. Answers whether there was anything
 * of it.
 */
export async function dropConversation(id: string): Promise<boolean> {
  const db = accountDatabase();
  const found = await Promise.all([
    db.get('SELECT id FROM conversations WHERE id = ?', [id]),
    db.get('SELECT id FROM messages WHERE conversation_id = ? LIMIT 1', [id]),
  ]);
  if (!found.some((answer) => answer.success && answer.data)) return false;
  await db.run('DELETE FROM messages WHERE conversation_id = ?', [id]);
  await db.run('DELETE FROM conversations WHERE id = ?', [id]);
  return true;
}

/** How a conversation is called until somebody tells the other person's name. */
export function unknownName(): string {
  return i18next.t('common.unknownUser');
}

export type PreviewedMessage = Pick<
  MessageRow,
  'text' | 'message_type' | 'conversation_type' | 'sender_username' | 'is_local'
>;

/** The labels are stored as they are, whatever the language of the screens. */
export function conversationPreviewText(message: PreviewedMessage): string {
  const { message_type, sender_username } = message;
  const text = message.text.trim() || (message_type && TYPE_LABELS[message_type]) || '';
  if (message.conversation_type !== 'group' || !sender_username) return text;
  const sender = message.is_local === 1 ? i18next.t('conversations.you') : sender_username;
  return `${sender}: ${text}`;
}
