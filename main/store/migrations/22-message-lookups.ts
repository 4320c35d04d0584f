import type { Migration } from './migration';

/**
 * For what is asked with every message, however many there are: what a conversation shows, what of it
 * is unread, and whether a file still has a message. The last three hold only the few with a file.
 */
export const messageLookups: Migration = {
  version: 22,
  name: 'add_message_lookup_indexes',
  up(connection) {
    connection.exec(`
      CREATE INDEX idx_messages_shown ON messages (conversation_id, sent_at)
        WHERE deleted_at IS NULL;
      CREATE INDEX idx_messages_unread ON messages (conversation_id, sent_at, deleted_at)
        WHERE is_local = 0 AND read = 0;
      CREATE INDEX idx_messages_file ON messages (file_local_path)
        WHERE file_local_path IS NOT NULL;
      CREATE INDEX idx_messages_thumbnail ON messages (thumbnail_local_path)
        WHERE thumbnail_local_path IS NOT NULL;
      CREATE INDEX idx_messages_translated_audio ON messages (translated_audio_path)
        WHERE translated_audio_path IS NOT NULL;
    `);
    console.log('✅ [Migration 22] Índices de lo que se busca con cada mensaje');
  },
};
