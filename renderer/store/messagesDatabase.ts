import type { ConversationRow, FileStatus, MessageRow } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';
import { currentAccountId } from '../core/session';
import { serviceNow } from '../core/times';
import { accountDatabase, hasDatabase, watchAccount } from './accountDatabase';
import {
  conversationPreviewText,
  type PreviewedMessage,
  updateConversationFromMessage,
} from './conversationUpkeep';
import { createDatabaseRequests } from './databaseRequests';
import { escapeLikePattern } from './escapeLikePattern';
import { newMessageRow } from './newMessageRow';
import { openAccountDatabase } from './openAccountDatabase';

const { attempt, ask, select, run } = createDatabaseRequests('MessagesDB');

const UNREAD_COUNT = `(
  SELECT COUNT(*) FROM messages
  WHERE conversation_id = conversations.id AND is_local = 0 AND read = 0 AND deleted_at IS NULL
)`;

const PENDING_GIVEN_UP_AFTER_MS = 5 * 60_000;

const WAITS_FOR_FILE = `(
  file_id IS NULL AND message_type IN ('image', 'video', 'audio', 'document')
)`;

const WAITS_FOR_LINE = `(
  send_status = 'pending' AND deleted_at IS NULL AND ${WAITS_FOR_FILE} IS NOT TRUE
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

/**
 * The messages and direct conversations that this computer keeps for the signed-in account. What
 * changes something rejects when it could not; what only reads answers its empty value, except for
 * the two lists that a screen is filled with.
 */
export class MessagesDatabase {
  private static readonly instance = new MessagesDatabase();
  private inicializadaPara: string | null = null;

  static getInstance(): MessagesDatabase {
    return MessagesDatabase.instance;
  }

  async init(): Promise<void> {
    const account = currentAccountId();
    if (account !== null && account === this.inicializadaPara) return;
    try {
      if (account !== null) await openAccountDatabase(account);
    } catch (error) {
      logger.messaging.error('❌ [MessagesDB] Error inicializando:', error);
      throw error;
    }
    await this.recalculateConversationPreviews();
    this.inicializadaPara = account;
  }

  /** A message that is stored already stays as it is, also when it was deleted here. */
  async insertMessage(message: MessageRow): Promise<void> {
    const isSameAccount = watchAccount();
    if (await this.getMessageById(message.id)) {
      logger.messaging.warn(
        `⚠️ [MessagesDB] Mensaje ${message.id} YA EXISTE en BD - ignorando insert duplicado`,
      );
      return;
    }
    if (!isSameAccount()) throw new Error('ACCOUNT_CHANGED');
    await this.insertUnknownMessage(message);
  }

  /** For who has just looked and found none. Answers whether there was still none. */
  async insertUnknownMessage(message: MessageRow): Promise<boolean> {
    const db = accountDatabase();
    const { wasNew } = await ask('Error inserting message', () =>
      db.insertMessage(newMessageRow(message)),
    );
    // Of two inserts at once, only one counts as unread.
    if (wasNew) await updateConversationFromMessage(message, db);
    logger.messaging.log('[MessagesDB] Mensaje insertado:', message.id);
    return wasNew;
  }

  /** One page, oldest first. The newest page has the offset 0. */
  async getMessages(conversationId: string, limit = 50, offset = 0): Promise<MessageRow[]> {
    const { data } = await ask('Error getting messages', () =>
      desktopApi.db.getMessages(conversationId, limit, offset),
    );
    return data.toReversed();
  }

  /** Also one that was deleted here. */
  async getMessageById(id: string): Promise<MessageRow | null> {
    const answer = await ask('Error getting message', () => desktopApi.db.getMessage(id)).catch(
      () => null,
    );
    return answer?.data ?? null;
  }

  /** Whether the message, or its whole conversation, was deleted; false when it can't be known. */
  async isGone(id: string): Promise<boolean> {
    const answer = await ask('Error getting message', () => desktopApi.db.getMessage(id)).catch(
      () => null,
    );
    return answer !== null && (!answer.data || !!answer.data.deleted_at);
  }

  getMessage(id: string): Promise<MessageRow | null> {
    return this.getMessageById(id);
  }

  /** For the list: what is newest and how much is unread in each of these, groups included. */
  getNewestMessages(conversationIds: string[]): Promise<NewestMessage[]> {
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

  countUnreadMessages(conversationId: string): Promise<number> {
    return countMessages('conversation_id = ? AND is_local = 0 AND read = 0', conversationId);
  }

  /** Whether the person has ever written there themselves. */
  async hasWrittenIn(conversationId: string): Promise<boolean> {
    const own = await select(
      'Error looking for own messages',
      'SELECT 1 FROM messages WHERE conversation_id = ? AND is_local = 1 LIMIT 1',
      [conversationId],
    );
    return own.length > 0;
  }

  getMessagesCount(conversationId: string): Promise<number> {
    return countMessages('conversation_id = ?', conversationId);
  }

  async updateMessage(id: string, changes: Partial<MessageRow>): Promise<void> {
    await change('Error updating message', id, changes);
  }

  /**
   * Only as long as the message still says what was translated. Answers what was stored, or null. By
   * the service's clock, the message may have been corrected later than now.
   */
  async storeTranslation(
    { id, text }: Pick<MessageRow, 'id' | 'text'>,
    translation: { text: string; language: string },
  ): Promise<Partial<MessageRow> | null> {
    const [stored] = await select<Partial<MessageRow>>(
      'Error storing translation',
      `UPDATE messages SET translated_text = ?, translated_to = ?,
        translation_timestamp = max(?, COALESCE(edited_at, 0))
      WHERE id = ? AND text = ?
      RETURNING translated_text, translated_to, translation_timestamp`,
      [translation.text, translation.language, Date.now(), id, text],
    );
    return stored ?? null;
  }

  async updateMessageFileId(id: string, fileId: string): Promise<void> {
    await change('Error updating message', id, { file_id: fileId });
  }

  async updateMessageDelivered(id: string): Promise<void> {
    await change('Error updating delivered', id, { delivered: 1 });
  }

  async updateMessageRead(id: string): Promise<void> {
    await change('Error updating read', id, { read: 1, delivered: 1 });
  }

  async updateMessageReadBy(id: string, userIds: string[]): Promise<void> {
    await change('Error updating read_by', id, { read_by: JSON.stringify(userIds) });
  }

  async updateMessageLinkPreview(id: string, preview: string): Promise<void> {
    await change('Error updating link preview', id, { link_preview: preview });
  }

  /** Removes the row and its files for good. */
  async deleteMessage(id: string): Promise<void> {
    await ask('Error deleting message', () => desktopApi.db.deleteMessage(id));
  }

  async markMessageAsDeleted(id: string): Promise<void> {
    await change('Error marking message as deleted', id, { deleted_at: Date.now() });
    await countUnreadAgain(id);
  }

  /** The deletion may come before its message, which then finds its place taken. */
  async marcarBorradoAunqueNoEste(id: string): Promise<void> {
    const db = accountDatabase();
    const now = Date.now();
    const { changes } = await run(
      'Error poniendo la lápida',
      `INSERT INTO messages
        (id, conversation_id, sender_id, receiver_id, text, sent_at, deleted_at)
      VALUES (?, '', '', '', '', ?, ?)
      ON CONFLICT (id) DO NOTHING`,
      [id, now, now],
      db,
    );
    const stored = changes === 0 && (await this.getMessageById(id));
    if (!stored || stored.deleted_at) return;
    await ask('Error marking message as deleted', () => db.updateMessage(id, { deleted_at: now }));
    await countUnreadAgain(id);
  }

  /** Whether there is anything for `renewPendingMessages`. */
  async hasPendingMessages(): Promise<boolean> {
    const found = await select(
      'Error looking for pending messages',
      `SELECT 1 FROM messages WHERE ${WAITS_FOR_LINE} LIMIT 1`,
      [],
    ).catch(() => []);
    return found.length > 0;
  }

  /**
   * What the service hasn't confirmed, oldest first, but for what still lacks its file. At the time of its
   * writing nobody would see it come: it gets the times until now, in its order.
   */
  async renewPendingMessages(): Promise<MessageRow[]> {
    const renewed = await select<MessageRow>(
      'Error renewing pending messages',
      `UPDATE messages SET sent_at = waiting.time
      FROM (
        SELECT id, ? + 1 - row_number() OVER (ORDER BY sent_at DESC, rowid DESC) AS time
        FROM messages
        WHERE ${WAITS_FOR_LINE}
      ) AS waiting
      WHERE messages.id = waiting.id
      RETURNING *`,
      [serviceNow()],
    ).catch(() => []);
    return renewed.sort((one, other) => one.sent_at - other.sent_at);
  }

  /**
   * Answers what that changes in the messages that the service never confirmed, or that lack the file that they
   * were to bring. Those whose file is being uploaded have time, and so have all others until the connection has
   * lasted long enough: they went out with its beginning.
   */
  async markOldPendingAsFailed(
    uploading: string[] = [],
    connectedMs = PENDING_GIVEN_UP_AFTER_MS,
  ): Promise<Pick<MessageRow, 'id' | 'send_status' | 'sent_at'>[]> {
    const isConfirmationDue = connectedMs >= PENDING_GIVEN_UP_AFTER_MS;
    const dueUntil = isConfirmationDue ? serviceNow() - PENDING_GIVEN_UP_AFTER_MS : 0;
    const failed = await select<Pick<MessageRow, 'id' | 'send_status' | 'sent_at'>>(
      'Error marking old messages as failed',
      // The file was lent by a page that may have ended. Above all that went, nobody would see that it is missing.
      `UPDATE messages SET send_status = 'failed',
        file_local_path = iif(file_id IS NULL, NULL, file_local_path),
        sent_at = iif(${WAITS_FOR_FILE}, ?, sent_at)
      WHERE send_status = 'pending' AND id NOT IN (SELECT value FROM json_each(?))
        AND (sent_at < ? OR ${WAITS_FOR_FILE})
      RETURNING id, send_status, sent_at`,
      [serviceNow(), JSON.stringify(uploading), dueUntil],
    ).catch(() => []);
    if (failed.length > 0) {
      logger.messaging.warn(
        `[MessagesDB] Mensajes sin confirmar dados por fallidos: ${failed.length}`,
      );
    }
    return failed;
  }

  async updateFileStatus(id: string, status: FileStatus): Promise<void> {
    if (!hasDatabase()) return;
    await change('Error updating file status', id, { file_status: status });
  }

  /** The next step brings the next percentage, so one that was not stored is no failure. */
  async updateFileDownloadProgress(id: string, percent: number): Promise<void> {
    if (!hasDatabase()) return;
    await attempt('Error updating download progress', () =>
      desktopApi.db.updateMessage(id, { file_download_progress: percent }),
    );
  }

  async updateFileLocalPath(id: string, path: string): Promise<void> {
    if (!hasDatabase()) return;
    const changes = { file_local_path: path, file_status: 'downloaded' } as const;
    await change('Error updating file local path', id, changes);
  }

  async updateThumbnailLocalPath(id: string, path: string): Promise<void> {
    if (!hasDatabase()) return;
    await change('Error updating thumbnail local path', id, { thumbnail_local_path: path });
  }

  /** All, or those with these ids; newest first, each with the preview of its newest message. */
  async getConversations(ids?: readonly string[]): Promise<StoredConversation[]> {
    const { data } = await ask('Error getting conversations', () =>
      desktopApi.db.getConversations(ids),
    );
    return data.map(asStoredConversation);
  }

  async getConversation(id: string): Promise<StoredConversation | null> {
    const [row] = await select<ConversationRow>(
      'Error getting conversation',
      'SELECT * FROM conversations WHERE id = ?',
      [id],
    ).catch(() => []);
    return row ? asStoredConversation(row) : null;
  }

  /** By the other person's name or by what was written. A conversation without messages is not found. */
  async searchConversations(text: string): Promise<StoredConversation[]> {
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

  async upsertConversation(conversation: ConversationToStore): Promise<void> {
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
  async markConversationAsRead(id: string, until = Number.MAX_SAFE_INTEGER): Promise<void> {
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
  async countUnreadAgain(of: {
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

  async updateConversationUsername(id: string, username: string): Promise<void> {
    await run('Error updating username', 'UPDATE conversations SET username = ? WHERE id = ?', [
      username,
      id,
    ]);
  }

  /** What is not given stays as it is. */
  async updateConversationUserInfo(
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
  async updateUserProfile(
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
  async clearConversation(id: string): Promise<void> {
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
  async deleteConversation(id: string): Promise<void> {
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
  async getDeletedConversationIds(myId: string): Promise<Set<string>> {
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
  async recalculateConversationPreviews(): Promise<void> {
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
}

/** What was deleted before it was read is nothing to read any more. */
async function countUnreadAgain(deletedId: string): Promise<void> {
  await attempt('Error counting unread messages', () =>
    accountDatabase().run(
      `UPDATE conversations SET unread_count = ${UNREAD_COUNT}
      WHERE unread_count > 0
        AND id = (SELECT conversation_id FROM messages WHERE id = ? AND is_local = 0 AND read = 0)`,
      [deletedId],
    ),
  );
}

async function change(failure: string, id: string, changes: Partial<MessageRow>): Promise<void> {
  await ask(failure, () => desktopApi.db.updateMessage(id, changes));
}

/** Without the deleted ones; 0 when they can't be counted. */
async function countMessages(condition: string, conversationId: string): Promise<number> {
  const [row] = await select<{ count: number }>(
    'Error counting messages',
    `SELECT COUNT(*) AS count FROM messages WHERE ${condition} AND deleted_at IS NULL`,
    [conversationId],
  ).catch(() => []);
  return row?.count ?? 0;
}

function asStoredConversation(row: ConversationRow): StoredConversation {
  return { ...row, is_group: Boolean(row.is_group) };
}
