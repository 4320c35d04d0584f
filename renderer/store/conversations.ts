import type { ConversationRow, MessageRow } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';
import { serviceNow } from '../core/times';
import { accountDatabase } from './accountDatabase';
import { conversationPreviewText, type PreviewedMessage } from './conversationUpkeep';
import { createDatabaseRequests } from './databaseRequests';
import { escapeLikePattern } from './escapeLikePattern';

const { attempt, ask, select, run } = createDatabaseRequests('MessagesDB');

const UNREAD_COUNT = `(
  SELECT COUNT(*) FROM messages
  WHERE conversation_id = conversations.id AND is_local = 0 AND read = 0 AND deleted_at IS NULL
)`;

/** Every window's requests wait for a statement to end, and one over a long history takes seconds. */
const READ_AT_A_TIME = 500;
const SEARCHED_AT_A_TIME = 50;

/** A conversation as the pages know it. */
export interface StoredConversation extends Omit<ConversationRow, 'is_group'> {
  is_group: boolean;
}

/** All but the first two are null where a conversation shows no message. */
export interface NewestMessage
  extends Partial<
    Pick<
      MessageRow,
      'message_type' | 'sender_username' | 'is_local' | 'delivered' | 'read' | 'send_status'
    >
  > {
  conversation_id: string;
  unread_count: number;
  text: string | null;
  sent_at: number | null;
}

interface ConversationToStore extends Omit<ConversationRow, 'is_group'> {
  is_group?: boolean | 0 | 1 | null;
  /** Older name of `avatar_url`. */
  avatar?: string | null;
}

/** For the list: what is newest and how much is unread in each of these, groups included. */
export function getNewestMessages(conversationIds: string[]): Promise<NewestMessage[]> {
  return select<NewestMessage>(
    'Error getting newest messages',
    `SELECT wanted.value AS conversation_id, newest.text, newest.message_type, newest.sent_at,
      COALESCE(NULLIF(author.display_name, ''), newest.sender_username) AS sender_username,
      newest.is_local, newest.delivered, newest.read, newest.send_status,
      COALESCE(
        (SELECT unread_count FROM conversations WHERE id = wanted.value),
        (SELECT COUNT(*) FROM messages
          WHERE conversation_id = wanted.value AND is_local = 0 AND read = 0
            AND deleted_at IS NULL)
      ) AS unread_count
    FROM json_each(?) AS wanted
    LEFT JOIN messages AS newest ON newest.rowid = (
      SELECT rowid FROM messages
      WHERE conversation_id = wanted.value AND deleted_at IS NULL
      ORDER BY sent_at DESC, rowid DESC LIMIT 1
    )
    LEFT JOIN group_members_cache AS author
      ON author.group_id = newest.group_id AND author.user_id = newest.sender_id`,
    [JSON.stringify(conversationIds)],
  );
}

/** All, or those with these ids; newest first, each with the preview of its newest message. */
export async function getConversations(ids?: readonly string[]): Promise<StoredConversation[]> {
  const { data } = await ask('Error getting conversations', () =>
    desktopApi.db.getConversations(ids),
  );
  return data.map(asStoredConversation);
}

export async function getConversation(id: string): Promise<StoredConversation | null> {
  const [row] = await select<ConversationRow>(
    'Error getting conversation',
    'SELECT * FROM conversations WHERE id = ?',
    [id],
  ).catch(() => []);
  return row ? asStoredConversation(row) : null;
}

/** By the other person's name or by what was written. A conversation without messages is not found. */
export async function searchConversations(text: string): Promise<StoredConversation[]> {
  const db = accountDatabase();
  const failure = 'Error searching conversations';
  const pattern = `%${escapeLikePattern(text)}%`;
  const found: ConversationRow[] = [];
  try {
    const ids = await select<{ id: string }>(
      failure,
      'SELECT id FROM conversations ORDER BY last_message_time DESC',
      [],
      db,
    );
    for (let start = 0; start < ids.length; start += SEARCHED_AT_A_TIME) {
      const wanted = ids.slice(start, start + SEARCHED_AT_A_TIME).map(({ id }) => id);
      const rows = await select<ConversationRow>(
        failure,
        `SELECT * FROM conversations
        WHERE id IN (SELECT value FROM json_each(?)) AND EXISTS (
          SELECT 1 FROM messages WHERE conversation_id = conversations.id
            AND (conversations.username LIKE ? ESCAPE '\\' OR text LIKE ? ESCAPE '\\')
        )
        ORDER BY last_message_time DESC`,
        [JSON.stringify(wanted), pattern, pattern],
        db,
      );
      found.push(...rows);
    }
  } catch {
    return [];
  }
  return found.map(asStoredConversation);
}

export async function upsertConversation(conversation: ConversationToStore): Promise<void> {
  const { id, user_id, username, last_message, last_message_time, unread_count } = conversation;
  await ask('Error upserting conversation', () =>
    desktopApi.db.upsertConversation({
      id,
      user_id,
      username,
      last_message,
      last_message_time,
      unread_count,
      is_group: conversation.is_group ? 1 : 0,
      display_name: conversation.display_name || null,
      avatar_url: conversation.avatar_url || conversation.avatar || null,
      preferred_language: conversation.preferred_language || null,
    }),
  );
}

/** All of it, or what was sent until then. */
export async function markConversationAsRead(
  id: string,
  until = Number.MAX_SAFE_INTEGER,
): Promise<void> {
  const db = accountDatabase();
  const failure = 'Error marking conversation as read';
  let changes: number;
  do {
    const answer = await attempt(failure, () =>
      db.run(
        `UPDATE messages SET read = 1, delivered = 1
        WHERE rowid IN (
          SELECT rowid FROM messages
          WHERE conversation_id = ? AND is_local = 0 AND read = 0 AND sent_at <= ?
          LIMIT ${READ_AT_A_TIME}
        )`,
        [id, until],
      ),
    );
    changes = answer.success ? answer.data.changes : 0;
  } while (changes === READ_AT_A_TIME);
  await attempt(failure, () =>
    db.run(`UPDATE conversations SET unread_count = ${UNREAD_COUNT} WHERE id = ?`, [id]),
  );
}

/** Of these conversations, and of those with these messages. Answers their ids. */
export async function countUnreadAgain(of: {
  conversationIds: string[];
  messageIds: string[];
}): Promise<string[]> {
  const counted = await select<{ id: string }>(
    'Error counting unread messages',
    `UPDATE conversations SET unread_count = ${UNREAD_COUNT}
    WHERE id IN (SELECT value FROM json_each(?)) OR id IN (
      SELECT conversation_id FROM messages WHERE id IN (SELECT value FROM json_each(?))
    )
    RETURNING id`,
    [JSON.stringify(of.conversationIds), JSON.stringify(of.messageIds)],
  );
  return counted.map(({ id }) => id);
}

export async function updateConversationUsername(id: string, username: string): Promise<void> {
  await run('Error updating username', 'UPDATE conversations SET username = ? WHERE id = ?', [
    username,
    id,
  ]);
}

/** What is not given stays as it is. */
export async function updateConversationUserInfo(
  id: string,
  info: {
    username: string;
    displayName?: string | null;
    avatarUrl?: string | null;
    preferredLanguage?: string | null;
  },
): Promise<void> {
  await run(
    'Error updating user info',
    `UPDATE conversations SET username = ?,
      display_name = COALESCE(?, display_name),
      avatar_url = COALESCE(?, avatar_url),
      preferred_language = COALESCE(?, preferred_language)
    WHERE id = ?`,
    [
      info.username,
      info.displayName || null,
      info.avatarUrl || null,
      info.preferredLanguage || null,
      id,
    ],
  );
}

/** Somebody changed their profile. What is not given stays as it is; null takes the picture away. */
export async function updateUserProfile(
  userId: string,
  username: string,
  displayName: string | null,
  avatarUrl?: string | null,
  preferredLanguage?: string | null,
): Promise<void> {
  await attempt('Error updating user profile', () =>
    desktopApi.db.run(
      `UPDATE conversations SET username = ?, display_name = ?,
        avatar_url = iif(?, NULL, COALESCE(?, avatar_url)),
        preferred_language = COALESCE(?, preferred_language)
      WHERE user_id = ? AND is_group = 0`,
      [
        username,
        displayName ?? null,
        Number(avatarUrl === null),
        avatarUrl || null,
        preferredLanguage || null,
        userId,
      ],
    ),
  );
}

/** Hides all messages; the conversation stays in the list. */
export async function clearConversation(id: string): Promise<void> {
  const db = accountDatabase();
  const failure = 'Error clearing conversation';
  // One by one: their files go with them.
  const withFiles = await select<{ id: string }>(
    failure,
    `SELECT id FROM messages WHERE conversation_id = ? AND deleted_at IS NULL AND COALESCE(
      file_local_path, thumbnail_local_path, translated_audio_path) IS NOT NULL`,
    [id],
    db,
  );
  for (const message of withFiles) {
    await ask(failure, () => db.updateMessage(message.id, { deleted_at: Date.now() }));
  }
  await run(
    failure,
    'UPDATE messages SET deleted_at = ? WHERE conversation_id = ? AND deleted_at IS NULL',
    [Date.now(), id],
    db,
  );
  await run(
    failure,
    `UPDATE conversations SET last_message = NULL, last_message_time = NULL, unread_count = 0
    WHERE id = ?`,
    [id],
    db,
  );
}

/** It comes back only with a message that is newer than all it had. */
export async function deleteConversation(id: string): Promise<void> {
  const db = accountDatabase();
  await ask('Error eliminando conversación', () => db.deleteConversation(id));
  const left = await attempt('Error comprobando el borrado', () =>
    db.get('SELECT id FROM conversations WHERE id = ?', [id]),
  );
  if (left.success && left.data) {
    logger.messaging.error('❌ [MessagesDB] La conversación sigue en la base:', id);
    throw new Error('La conversación no se eliminó correctamente');
  }
  logger.messaging.log('[MessagesDB] Borrado comprobado:', id);
}

/**
 * Those that got no message since they were deleted here. Older ones are not stored any more. The chat of a
 * group that the person was put into again since then is a new one.
 */
export async function getDeletedConversationIds(myId: string): Promise<Set<string>> {
  const rows = await select<{ id: string }>(
    'Error getting deleted conversations',
    `SELECT conversation_id AS id FROM deleted_conversations
    WHERE NOT EXISTS (
      SELECT 1 FROM messages WHERE conversation_id = deleted_conversations.conversation_id
    ) AND NOT EXISTS (
      SELECT 1 FROM group_members
      WHERE group_id = deleted_conversations.conversation_id AND user_id = ?
        AND joined_at > deleted_at + ?
    )`,
    // The times of joining are the service's.
    [myId, serviceNow() - Date.now()],
  ).catch(() => []);
  return new Set(rows.map(({ id }) => id));
}

/**
 * Previews that an earlier version or another language of the screens left behind. Only the few come
 * that may be wrong: people wait for this at each start. Never fails.
 */
export async function recalculateConversationPreviews(): Promise<void> {
  const db = accountDatabase();
  const failure = 'Error recalculating previews';
  try {
    const rows = await select<PreviewedMessage & { id: string; stored: string | null }>(
      failure,
      `SELECT conversations.id, conversations.last_message AS stored, newest.text,
        newest.message_type, newest.conversation_type, newest.sender_username, newest.is_local
      FROM conversations
      JOIN messages AS newest ON newest.rowid = (
        SELECT rowid FROM messages
        WHERE conversation_id = conversations.id AND deleted_at IS NULL
        ORDER BY sent_at DESC, rowid DESC LIMIT 1
      )
      WHERE last_message_time IS NOT NULL AND last_message IS NOT trim(newest.text)`,
      [],
      db,
    );
    const outdated = rows
      .map((row) => ({ ...row, preview: conversationPreviewText(row) }))
      .filter(({ preview, stored }) => preview !== stored);
    for (const { id, preview } of outdated) {
      await run(
        failure,
        'UPDATE conversations SET last_message = ? WHERE id = ?',
        [preview, id],
        db,
      );
    }
    logger.messaging.log('[MessagesDB] Vistas previas corregidas:', outdated.length);
  } catch {
    // Logged where it happened. The list works its previews out anew each time.
  }
}

/** What was deleted before it was read is nothing to read any more. */
export async function countUnreadWithout(deletedId: string): Promise<void> {
  await attempt('Error counting unread messages', () =>
    accountDatabase().run(
      `UPDATE conversations SET unread_count = ${UNREAD_COUNT}
      WHERE unread_count > 0
        AND id = (SELECT conversation_id FROM messages WHERE id = ? AND is_local = 0 AND read = 0)`,
      [deletedId],
    ),
  );
}

function asStoredConversation(row: ConversationRow): StoredConversation {
  return { ...row, is_group: Boolean(row.is_group) };
}
