import type { ConversationRow, Flag } from '../../bridge';
import {
  deleteMessagesOf,
  isConversationDeletedLocally,
  markConversationDeleted,
} from './deletedConversations';
import { borrarLosFicherosHuerfanos, type FilePaths } from './orphanFiles';
import { writeRow } from './rows';
import type { Store } from './store';

/** In the order of the stored times; preview, time and marks are those of the newest message. */
export function getConversations(store: Store): ConversationRow[] {
  return store.statement<ConversationWithNewest>(CONVERSATIONS_WITH_NEWEST).all().map(listed);
}

export function upsertConversation(store: Store, conversation: ConversationRow): void {
  if (isConversationDeletedLocally(store, conversation.id)) {
    console.log(
      `⏭️ [DatabaseManager] Ignorando conversación eliminada localmente: ${conversation.id}`,
    );
    return;
  }
  writeRow(store, 'conversations', conversation);
}

/** All of it or nothing, whenever the process ends. */
export function deleteConversation(store: Store, id: string): void {
  console.log(`🗑️ [DatabaseManager] Eliminando conversación: ${id}`);
  store.connection.transaction(() => {
    const files = filesOf(store, id);
    const conversations = store.statement('DELETE FROM conversations WHERE id = ?').run(id);
    console.log(`🗑️ [DatabaseManager] Conversación eliminada, changes: ${conversations.changes}`);
    const watermark = markConversationDeleted(store, id);
    const changes = deleteMessagesOf(store, id, watermark);
    console.log(`🗑️ [DatabaseManager] Mensajes eliminados, changes: ${changes}`);
    console.log(
      `🗑️ [DatabaseManager] Conversación añadida a deleted_conversations (hasta sent_at ${watermark})`,
    );
    // Last, but within: nobody would look for them any more once the rows are gone for good.
    borrarLosFicherosHuerfanos(store, files);
  })();
}

type ConversationWithNewest = ConversationRow & {
  newest_text: string | null;
  newest_type: string | null;
  newest_sent_at: number | null;
  newest_is_local: Flag | null;
  newest_delivered: Flag | null;
  newest_read: Flag | null;
};

/** One statement for the whole list; the newest message comes from the index on its time. */
export const CONVERSATIONS_WITH_NEWEST = `
  SELECT conversations.*,
    newest.text AS newest_text,
    newest.message_type AS newest_type,
    newest.sent_at AS newest_sent_at,
    newest.is_local AS newest_is_local,
    newest.delivered AS newest_delivered,
    newest.read AS newest_read
  FROM conversations
  LEFT JOIN messages AS newest ON newest.rowid = (
    SELECT rowid FROM messages
    WHERE conversation_id = conversations.id AND deleted_at IS NULL
    ORDER BY sent_at DESC, rowid DESC LIMIT 1
  )
  ORDER BY last_message_time DESC
`;

function listed(row: ConversationWithNewest): ConversationRow {
  const {
    newest_text,
    newest_type,
    newest_sent_at,
    newest_is_local,
    newest_delivered,
    newest_read,
    ...conversation
  } = row;
  const hasMessage = newest_sent_at !== null;
  return {
    ...conversation,
    last_message: hasMessage
      ? (preview(newest_text, newest_type) ?? conversation.last_message)
      : null,
    last_message_time: newest_sent_at ?? conversation.last_message_time,
    last_message_is_local: newest_is_local ?? 0,
    last_message_delivered: newest_delivered ?? 0,
    last_message_read: newest_read ?? 0,
  };
}

const TYPE_LABELS: Partial<Record<string, string>> = {
  image: '📷 Imagen',
  video: '🎥 Video',
  audio: '🎵 Audio',
  document: '📄 Documento',
  location: '📍 Ubicación',
};

function preview(text: string | null, type: string | null): string | undefined {
  if (text?.trim()) return text;
  return type ? (TYPE_LABELS[type] ?? '📎 Archivo') : undefined;
}

function filesOf(store: Store, id: string): FilePaths[] {
  return store
    .statement<FilePaths>(`
      SELECT file_local_path, thumbnail_local_path, translated_audio_path FROM messages
      WHERE conversation_id = ? AND COALESCE(
        file_local_path, thumbnail_local_path, translated_audio_path) IS NOT NULL
    `)
    .all(id);
}
