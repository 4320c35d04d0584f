import type { MessageRow, SqlValue } from '../../bridge';
import { createDatabaseRequests } from './databaseRequests';

const { run, select } = createDatabaseRequests('SyncService');

/** What of a stored message may have changed at the service. */
export type SyncedMessage = Pick<
  MessageRow,
  'id' | 'text' | 'sent_at' | 'delivered' | 'read' | 'deleted_at'
>;

/** Those of them that are stored, also when they were deleted here. */
export function findSyncedMessages(ids: string[]): Promise<SyncedMessage[]> {
  return select<SyncedMessage>(
    'Error getting messages',
    `SELECT id, text, sent_at, delivered, read, deleted_at FROM messages
    WHERE id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify(ids)],
  );
}

/** Only of the person's own messages. */
export async function setOwnReceipts(
  receipts: Pick<MessageRow, 'id' | 'delivered' | 'read'>[],
): Promise<void> {
  await change(
    'Error setting receipts',
    // By their ids: the plus keeps the engine from going through all own messages for each of them.
    `UPDATE messages SET delivered = told.value ->> 'delivered', read = told.value ->> 'read'
    FROM json_each(?) AS told
    WHERE messages.id = told.value ->> 'id' AND +is_local = 1
      AND (delivered, read) IS NOT (told.value ->> 'delivered', told.value ->> 'read')`,
    [JSON.stringify(receipts)],
  );
}

/**
 * Of what others sent until then, only the newest ones may stay unread. The older ones count as read, and what
 * the person has read here already stays so.
 */
export async function keepNewestUnread(
  conversationId: string,
  count: number,
  until: number,
): Promise<void> {
  await change(
    'Error setting what is unread',
    `UPDATE messages SET read = 1
    WHERE conversation_id = ? AND is_local = 0 AND read = 0 AND deleted_at IS NULL AND sent_at <= ?
      AND rowid NOT IN (
        SELECT rowid FROM messages
        WHERE conversation_id = ? AND is_local = 0 AND deleted_at IS NULL AND sent_at <= ?
        ORDER BY sent_at DESC, rowid DESC LIMIT ?
      )`,
    [conversationId, until, conversationId, until, count],
  );
  await change(
    'Error counting what is unread',
    // Unread ones that are too old to be stored here still count, until all that is here has been read.
    `UPDATE conversations SET unread_count = unread + iif(unread > 0, ? - sent, 0)
    FROM (
      SELECT (
        SELECT COUNT(*) FROM messages
        WHERE conversation_id = ? AND is_local = 0 AND read = 0 AND deleted_at IS NULL
      ) AS unread, (
        SELECT COUNT(*) FROM (
          SELECT 1 FROM messages
          WHERE conversation_id = ? AND is_local = 0 AND sent_at <= ? LIMIT ?
        )
      ) AS sent
    )
    WHERE id = ?`,
    [count, conversationId, conversationId, until, count, conversationId],
  );
}

/** The next full run sets right what is left undone. */
async function change(failure: string, sql: string, values: SqlValue[]): Promise<void> {
  await run(failure, sql, values).catch(() => {});
}
