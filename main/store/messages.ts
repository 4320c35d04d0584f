import { existsSync } from 'node:fs';
import type { MessageRow } from '../../bridge';
import { isBeforeDeletionWatermark } from './deletedConversations';
import { borrarLosFicherosHuerfanos, type FilePaths } from './orphanFiles';
import { updateRow, writeRow } from './rows';
import type { Connection, Store } from './store';

/**
 * Answers whether the message is new. One that is refused, because its conversation was deleted
 * here after it was sent, is not.
 */
export function insertMessage(store: Store, message: MessageRow): boolean {
  if (isBeforeDeletionWatermark(store, message)) {
    console.log(
      `⏭️ [DatabaseManager] Mensaje anterior al borrado de su conversación: no se guarda (${message.id})`,
    );
    return false;
  }
  const stored = store
    .statement<DeletionMark>('SELECT deleted_at FROM messages WHERE id = ?')
    .get(message.id);
  writeRow(store, 'messages', keepLocalDeletion(message, stored));
  return stored === undefined;
}

/** One page of what still shows, newest first. */
export function getMessages(
  store: Store,
  conversationId: string,
  limit = 50,
  offset = 0,
): MessageRow[] {
  return store
    .statement<MessageRow>(`
      SELECT * FROM messages WHERE conversation_id = ? AND deleted_at IS NULL
      ORDER BY sent_at DESC, rowid DESC LIMIT ? OFFSET ?
    `)
    .all(conversationId, limit, offset);
}

export function getMessage(store: Store, id: string): MessageRow | undefined {
  return store.statement<MessageRow>('SELECT * FROM messages WHERE id = ?').get(id);
}

/** A deleted message keeps no files, nor does it get one whose download ends after the deletion. */
export function updateMessage(store: Store, id: string, changes: Partial<MessageRow>): void {
  store.connection.transaction(() => {
    updateRow(store, 'messages', id, changes);
    const stored = getMessage(store, id);
    if (stored && stored.deleted_at === null) return;
    if (stored) updateRow(store, 'messages', id, NO_FILES);
    borrarLosFicherosHuerfanos(store, [stored ?? changes]);
  })();
}

export function deleteMessage(store: Store, id: string): void {
  store.connection.transaction(() => {
    const [message] = store
      .statement<MessageRow>('DELETE FROM messages WHERE id = ? RETURNING *')
      .all(id);
    if (!message) return;
    if (countsAsUnread(message)) {
      store
        .statement('UPDATE conversations SET unread_count = MAX(unread_count - 1, 0) WHERE id = ?')
        .run(message.conversation_id);
    }
    // Last, but within: nobody would look for them any more once the row is gone for good.
    borrarLosFicherosHuerfanos(store, [message]);
  })();
}

/** A download that was under way when the process ended can be started again. */
export function reconciliarDescargasAMedias(connection: Connection): void {
  try {
    connection
      .prepare(`
        UPDATE messages SET file_status = 'pending', file_download_progress = 0
        WHERE file_status = 'downloading'
      `)
      .run();
  } catch (error) {
    console.error('❌ [DatabaseManager] Error reconciliando descargas a medias:', error);
  }
}

/** A sign-out takes the files, and what the service still has can be fetched anew. */
export function olvidarLosFicherosQueFaltan(
  connection: Connection,
  folders: { media: string; translatedAudio: string },
): void {
  try {
    // Each by itself, as its index finds them.
    const forget = (path: keyof FilePaths, alongWith = '') =>
      connection
        .prepare(`UPDATE messages SET ${path} = NULL${alongWith} WHERE ${path} IS NOT NULL`)
        .run();
    if (!existsSync(folders.media)) {
      forget('file_local_path');
      forget('thumbnail_local_path');
    }
    if (!existsSync(folders.translatedAudio)) {
      forget('translated_audio_path', ', audio_translation_status = NULL');
    }
  } catch (error) {
    console.error('❌ [DatabaseManager] Error olvidando ficheros que faltan:', error);
  }
}

const NO_FILES: Required<FilePaths> = {
  file_local_path: null,
  thumbnail_local_path: null,
  translated_audio_path: null,
};

type DeletionMark = Pick<MessageRow, 'deleted_at'>;

/** What was deleted on this device stays deleted when the service delivers it again. */
function keepLocalDeletion(message: MessageRow, stored: DeletionMark | undefined): MessageRow {
  const deletedAt = message.deleted_at ?? stored?.deleted_at;
  return deletedAt == null ? message : { ...message, deleted_at: deletedAt };
}

function countsAsUnread(message: MessageRow): boolean {
  return message.is_local === 0 && !message.read && message.deleted_at === null;
}
