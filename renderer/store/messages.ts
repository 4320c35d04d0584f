import type { FileStatus, MessageRow } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { logger } from '../core/log';
import { serviceNow } from '../core/times';
import { accountDatabase, hasDatabase, watchAccount } from './accountDatabase';
import { countUnreadWithout } from './conversations';
import { updateConversationFromMessage } from './conversationUpkeep';
import { createDatabaseRequests } from './databaseRequests';
import { newMessageRow } from './newMessageRow';

const { attempt, ask, select, run } = createDatabaseRequests('MessagesDB');

const PENDING_GIVEN_UP_AFTER_MS = 5 * 60_000;

const WAITS_FOR_FILE = `(
  file_id IS NULL AND message_type IN ('image', 'video', 'audio', 'document')
)`;

const WAITS_FOR_LINE = `(
  send_status = 'pending' AND deleted_at IS NULL AND ${WAITS_FOR_FILE} IS NOT TRUE
)`;

/** A message that is stored already stays as it is, also when it was deleted here. */
export async function insertMessage(message: MessageRow): Promise<void> {
  const isSameAccount = watchAccount();
  if (await getMessageById(message.id)) {
    logger.messaging.warn(
      `⚠️ [MessagesDB] Mensaje ${message.id} YA EXISTE en BD - ignorando insert duplicado`,
    );
    return;
  }
  if (!isSameAccount()) throw new Error('ACCOUNT_CHANGED');
  await insertUnknownMessage(message);
}

/** For who has just looked and found none. Answers whether there was still none. */
export async function insertUnknownMessage(message: MessageRow): Promise<boolean> {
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
export async function getMessages(
  conversationId: string,
  limit = 50,
  offset = 0,
): Promise<MessageRow[]> {
  const { data } = await ask('Error getting messages', () =>
    desktopApi.db.getMessages(conversationId, limit, offset),
  );
  return data.toReversed();
}

/** Also one that was deleted here. */
export async function getMessageById(id: string): Promise<MessageRow | null> {
  const answer = await ask('Error getting message', () => desktopApi.db.getMessage(id)).catch(
    () => null,
  );
  return answer?.data ?? null;
}

/** Whether the message, or its whole conversation, was deleted; false when it can't be known. */
export async function isGone(id: string): Promise<boolean> {
  const answer = await ask('Error getting message', () => desktopApi.db.getMessage(id)).catch(
    () => null,
  );
  return answer !== null && (!answer.data || !!answer.data.deleted_at);
}

export function getMessage(id: string): Promise<MessageRow | null> {
  return getMessageById(id);
}

export function countUnreadMessages(conversationId: string): Promise<number> {
  return countMessages('conversation_id = ? AND is_local = 0 AND read = 0', conversationId);
}

export async function getNewestReceived(conversationId: string): Promise<MessageRow | undefined> {
  const [newest] = await select<MessageRow>(
    'Error getting newest received message',
    `SELECT * FROM messages WHERE conversation_id = ? AND is_local = 0 AND deleted_at IS NULL
    ORDER BY sent_at DESC, rowid DESC LIMIT 1`,
    [conversationId],
  );
  return newest;
}

/** Whether the person has ever written there themselves. */
export async function hasWrittenIn(conversationId: string): Promise<boolean> {
  const own = await select(
    'Error looking for own messages',
    'SELECT 1 FROM messages WHERE conversation_id = ? AND is_local = 1 LIMIT 1',
    [conversationId],
  );
  return own.length > 0;
}

export function getMessagesCount(conversationId: string): Promise<number> {
  return countMessages('conversation_id = ?', conversationId);
}

export async function updateMessage(id: string, changes: Partial<MessageRow>): Promise<void> {
  await change('Error updating message', id, changes);
}

/**
 * Only as long as the message still says what was translated. Answers what was stored, or null. By
 * the service's clock, the message may have been corrected later than now.
 */
export async function storeTranslation(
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

export async function updateMessageFileId(id: string, fileId: string): Promise<void> {
  await change('Error updating message', id, { file_id: fileId });
}

export async function updateMessageDelivered(id: string): Promise<void> {
  await change('Error updating delivered', id, { delivered: 1 });
}

export async function updateMessageRead(id: string): Promise<void> {
  await change('Error updating read', id, { read: 1, delivered: 1 });
}

export async function updateMessageReadBy(id: string, userIds: string[]): Promise<void> {
  await change('Error updating read_by', id, { read_by: JSON.stringify(userIds) });
}

export async function updateMessageLinkPreview(id: string, preview: string): Promise<void> {
  await change('Error updating link preview', id, { link_preview: preview });
}

/** Removes the row and its files for good. */
export async function deleteMessage(id: string): Promise<void> {
  await ask('Error deleting message', () => desktopApi.db.deleteMessage(id));
}

export async function markMessageAsDeleted(id: string): Promise<void> {
  await change('Error marking message as deleted', id, { deleted_at: Date.now() });
  await countUnreadWithout(id);
}

/** The deletion may come before its message, which then finds its place taken. */
export async function marcarBorradoAunqueNoEste(id: string): Promise<void> {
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
  const stored = changes === 0 && (await getMessageById(id));
  if (!stored || stored.deleted_at) return;
  await ask('Error marking message as deleted', () => db.updateMessage(id, { deleted_at: now }));
  await countUnreadWithout(id);
}

/** Whether there is anything for `renewPendingMessages`. */
export async function hasPendingMessages(): Promise<boolean> {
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
export async function renewPendingMessages(): Promise<MessageRow[]> {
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
export async function markOldPendingAsFailed(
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

export async function updateFileStatus(id: string, status: FileStatus): Promise<void> {
  if (!hasDatabase()) return;
  await change('Error updating file status', id, { file_status: status });
}

/** The next step brings the next percentage, so one that was not stored is no failure. */
export async function updateFileDownloadProgress(id: string, percent: number): Promise<void> {
  if (!hasDatabase()) return;
  await attempt('Error updating download progress', () =>
    desktopApi.db.updateMessage(id, { file_download_progress: percent }),
  );
}

export async function updateFileLocalPath(id: string, path: string): Promise<void> {
  if (!hasDatabase()) return;
  const changes = { file_local_path: path, file_status: 'downloaded' } as const;
  await change('Error updating file local path', id, changes);
}

export async function updateThumbnailLocalPath(id: string, path: string): Promise<void> {
  if (!hasDatabase()) return;
  await change('Error updating thumbnail local path', id, { thumbnail_local_path: path });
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
