import type { GroupRow } from '../../../bridge';
import { logger } from '../../core/log';
import { resolveAvatarUrl } from '../../core/net';
import {
  conversationPreviewText,
  GroupsDB,
  MessagesDatabase,
  type NewestMessage,
  unknownName,
} from '../../store';
import type { ConversationSummary } from '../conversationSummary';

/**
 * The conversation list's entry of every group that this computer knows. A chat that was deleted here
 * comes back with the next message.
 */
export async function getGroupConversations(myId: string): Promise<ConversationSummary[]> {
  const database = MessagesDatabase.getInstance();
  const [known, deleted] = await Promise.all([
    GroupsDB.getInstance().getUserGroups(myId),
    database.getDeletedConversationIds(myId),
  ]);
  const groups = known.filter(({ id }) => !deleted.has(id));
  if (groups.length === 0) return [];
  const newest = await database.getNewestMessages(groups.map(({ id }) => id));
  const newestOf = new Map(newest.map((message) => [message.conversation_id, message]));
  return groups.map((group) => toSummary(group, newestOf.get(group.id)));
}

/** What changes in a conversation's entry when a message comes, changes or goes. */
export async function getListNews({
  id,
  is_group,
  username,
}: ConversationSummary): Promise<Partial<ConversationSummary>> {
  const [newest] = await MessagesDatabase.getInstance().getNewestMessages([id]);
  if (!newest) return {};
  // Whoever answers says who they are.
  const isNamed = username === unknownName() && !newest.is_local && newest.sender_username;
  return { ...newsOf(newest, is_group), ...(isNamed && { username: isNamed }) };
}

function toSummary(group: GroupRow, newest: NewestMessage | undefined): ConversationSummary {
  logger.messaging.log('📊 [BD] Grupo', group.name, newest?.text ?? 'SIN MENSAJES');
  return {
    id: group.id,
    user_id: group.id,
    username: group.name,
    avatar: resolveAvatarUrl(group.avatar_url),
    avatar_url: group.avatar_url || undefined,
    last_message_time: group.updated_at,
    isOnline: false,
    is_group: true,
    ...(newest && newsOf(newest, true)),
  };
}

function newsOf(newest: NewestMessage, isGroup?: boolean): Partial<ConversationSummary> {
  const { sent_at, unread_count, is_local, delivered, read, send_status } = newest;
  return {
    last_message: sent_at === null ? null : previewOf(newest, isGroup),
    ...(sent_at !== null && { last_message_time: sent_at }),
    unread_count,
    last_message_is_local: is_local ?? 0,
    last_message_delivered: delivered ?? 0,
    last_message_read: read ?? 0,
    last_message_send_status: send_status ?? null,
  };
}

/** Of one's own messages the list says so itself, in the language of the moment. */
function previewOf(message: NewestMessage, isGroup?: boolean): string {
  const { message_type, is_local, sender_username } = message;
  const sender = isGroup && !is_local && sender_username;
  const body = conversationPreviewText({ text: message.text ?? '', message_type });
  return (sender ? `${sender}: ` : '') + (body || (message_type ? '📎 Archivo' : ''));
}
