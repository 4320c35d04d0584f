import type { MessageRow } from '../../bridge';
import type { Store } from './store';

/**
 * Conversations deleted on this device. The service goes on delivering their old messages, so each
 * keeps a watermark: what was sent until then is not stored again.
 */
interface DeletedConversation {
  deleted_at: number;
  /** By the clocks of the senders, as `sent_at` is. */
  hasta_sent_at: number | null;
}

/**
 * Senders' clocks differ from this one, sometimes by days. A watermark near the moment of the deletion
 * would keep new messages away, so it lies well before it.
 */
const CLOCKS_DIFFER_BY_MS = 7 * 24 * 3_600_000;

/** Answers the watermark. */
export function markConversationDeleted(store: Store, id: string): number {
  const now = Date.now();
  const newest = store
    .statement<number | null>('SELECT MAX(sent_at) FROM messages WHERE conversation_id = ?')
    .pluck()
    .get(id);
  // One that was deleted before may have nothing left to tell how far it went.
  const watermark = Math.max(
    watermarkOf(store, id) ?? 0,
    Math.min(newest ?? 0, now - CLOCKS_DIFFER_BY_MS),
  );
  store
    .statement(`
      INSERT OR REPLACE INTO deleted_conversations (conversation_id, deleted_at, hasta_sent_at)
      VALUES (?, ?, ?)
    `)
    .run(id, now, watermark);
  return watermark;
}

/** Those after the watermark leave an empty row each, by which they are known when they come again. */
export function deleteMessagesOf(store: Store, id: string, watermark: number): number {
  const known = store
    .statement(`
      INSERT OR REPLACE INTO messages
        (id, conversation_id, sender_id, receiver_id, text, sent_at, deleted_at)
      SELECT id, '', '', '', '', sent_at, ? FROM messages
      WHERE conversation_id = ? AND sent_at > ?
    `)
    .run(Date.now(), id, watermark);
  const old = store.statement('DELETE FROM messages WHERE conversation_id = ?').run(id);
  return known.changes + old.changes;
}

/** Until the first message that is newer than the deletion. */
export function isConversationDeletedLocally(store: Store, id: unknown): boolean {
  const watermark = watermarkOf(store, id);
  if (watermark === undefined) return false;
  const newer = store
    .statement(`
      SELECT 1 FROM messages
      WHERE conversation_id = ? AND sent_at > ? AND deleted_at IS NULL LIMIT 1
    `)
    .get(id, watermark);
  return newer === undefined;
}

export function isBeforeDeletionWatermark(store: Store, message: MessageRow): boolean {
  const sentAt = Number(message.sent_at);
  if (!Number.isFinite(sentAt)) return false;
  const watermark = watermarkOf(store, message.conversation_id);
  return watermark !== undefined && sentAt <= watermark;
}

function watermarkOf(store: Store, conversationId: unknown): number | undefined {
  if (typeof conversationId !== 'string' || conversationId === '') return undefined;
  const deleted = store
    .statement<DeletedConversation>(
      'SELECT deleted_at, hasta_sent_at FROM deleted_conversations WHERE conversation_id = ?',
    )
    .get(conversationId);
  return deleted && deletionWatermark(deleted);
}

function deletionWatermark(deleted: DeletedConversation): number {
  return deleted.hasta_sent_at ?? deleted.deleted_at;
}
