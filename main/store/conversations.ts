import type { ConversationRow } from '../../bridge';
import {
  deleteMessagesOf,
  isConversationDeletedLocally,
  markConversationDeleted,
} from './deletedConversations';
import { borrarLosFicherosHuerfanos, type FilePaths } from './orphanFiles';
import { writeRow } from './rows';
import type { Store } from './store';

/**
 * All, or those with these ids, in the order of the stored times; preview, time and marks are those of the
 * newest message.
 */
export function getConversations(store: Store, ids?: readonly string[]): ConversationRow[] {
  return ids
    ? store.statement<ConversationRow>(SOME_WITH_NEWEST).all(JSON.stringify(ids))
    : store.statement<ConversationRow>(CONVERSATIONS_WITH_NEWEST).all();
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

const TYPE_LABELS = {
  image: '📷 Imagen',
  video: '🎥 Video',
  audio: '🎵 Audio',
  document: '📄 Documento',
  location: '📍 Ubicación',
};

const LABEL_OF_TYPE = Object.entries(TYPE_LABELS)
  .map(([type, label]) => `WHEN '${type}' THEN '${label}'`)
  .join(' ');

/** In numbers, as the engine wants them: what a text may consist of and still show nothing. */
const BLANKS = [...' \t\n\v\f\r\u00a0\u2003\u2028\u2029\u3000\ufeff'].map((blank) =>
  blank.codePointAt(0),
);

/**
 * One statement for the whole list; the newest message comes from the index on its time. Of two columns
 * with one name, the later one counts: the rows are ready as they come, however many there are.
 */
const WITH_NEWEST = `
  SELECT conversations.*,
    CASE
      WHEN newest.id IS NULL THEN NULL
      WHEN trim(newest.text, char(${BLANKS})) <> '' THEN newest.text
      WHEN newest.message_type <> '' THEN
        CASE newest.message_type ${LABEL_OF_TYPE} ELSE '📎 Archivo' END
      ELSE conversations.last_message
    END AS last_message,
    COALESCE(newest.sent_at, conversations.last_message_time) AS last_message_time,
    COALESCE(newest.is_local, 0) AS last_message_is_local,
    COALESCE(newest.delivered, 0) AS last_message_delivered,
    COALESCE(newest.read, 0) AS last_message_read,
    newest.send_status AS last_message_send_status
  FROM conversations
  LEFT JOIN messages AS newest ON newest.rowid = (
    SELECT rowid FROM messages
    WHERE conversation_id = conversations.id AND deleted_at IS NULL
    ORDER BY sent_at DESC, rowid DESC LIMIT 1
  )
`;
const IN_ORDER = 'ORDER BY conversations.last_message_time DESC';
export const CONVERSATIONS_WITH_NEWEST = `${WITH_NEWEST} ${IN_ORDER}`;
const SOME_WITH_NEWEST = `${WITH_NEWEST}
  WHERE conversations.id IN (SELECT value FROM json_each(?)) ${IN_ORDER}`;

function filesOf(store: Store, id: string): FilePaths[] {
  return store
    .statement<FilePaths>(`
      SELECT file_local_path, thumbnail_local_path, translated_audio_path FROM messages
      WHERE conversation_id = ? AND COALESCE(
        file_local_path, thumbnail_local_path, translated_audio_path) IS NOT NULL
    `)
    .all(id);
}
