import type { MessageRow } from '../../bridge';
import type { Store } from './store';

/**
 * Conversations deleted on this device. The service goes on delivering their old messages, so each
 * keeps a watermark: the time of its newest message at the deletion.
 */
interface DeletedConversation {
  deleted_at: number;
  /** In the service's time, as `sent_at` is; this device's clock may differ. */
  hasta_sent_at: number | null;
}

export function markConversationDeleted(store: Store, id: string, watermark: number): void {
  store
    .statement(`
      INSERT OR REPLACE INTO deleted_conversations (conversation_id, deleted_at, hasta_sent_at)
      VALUES (?, ?, ?)
    `)
    .run(id, Date.now(), watermark);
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
