import i18next from 'i18next';
import type { GroupRow, MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { resolveAvatarUrl } from '../../core/net';
import { conversationPreviewText, GroupsDB, MessagesDatabase } from '../../store';
import type { ConversationSummary } from '../messagesStore';

/**
 * The conversation list's entry of every group that this computer knows. A chat that was deleted here
 * comes back with the next message.
 */
export async function getGroupConversations(myId: string): Promise<ConversationSummary[]> {
  const [groups, deleted] = await Promise.all([
    GroupsDB.getInstance().getUserGroups(myId),
    MessagesDatabase.getInstance().getDeletedConversationIds(),
  ]);
  return Promise.all(groups.filter(({ id }) => !deleted.has(id)).map(toSummary));
}

async function toSummary(group: GroupRow): Promise<ConversationSummary> {
  const database = MessagesDatabase.getInstance();
  const [[newest], unread] = await Promise.all([
    database.getMessages(group.id, 1, 0),
    database.countUnreadMessages(group.id),
  ]);
  logger.messaging.log('📊 [BD] Grupo', group.name, newest?.text ?? 'SIN MENSAJES');
  return {
    id: group.id,
    user_id: group.id,
    username: group.name,
    avatar: resolveAvatarUrl(group.avatar_url),
    avatar_url: group.avatar_url || undefined,
    last_message: newest ? previewOf(newest) : null,
    last_message_time: newest?.sent_at ?? group.updated_at,
    unread_count: unread,
    last_message_is_local: newest?.is_local ?? 0,
    last_message_delivered: newest?.delivered ?? 0,
    last_message_read: newest?.read ?? 0,
    isOnline: false,
    is_group: true,
  };
}

function previewOf({ text, message_type, is_local, sender_username }: MessageRow): string {
  const sender = is_local ? i18next.t('conversations.you') : sender_username;
  const body = conversationPreviewText({ text, message_type });
  return (sender ? `${sender}: ` : '') + (body || (message_type ? '📎 Archivo' : ''));
}
