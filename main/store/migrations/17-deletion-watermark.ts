import type { Migration } from './migration';

/**
 * Deletions are judged in the service's time, the one clock that both ends of a conversation share.
 * Those made before get their watermark from the messages that are still there.
 */
export const deletionWatermark: Migration = {
  version: 17,
  name: 'add_deleted_conversations_watermark',
  up(connection) {
    connection.exec('ALTER TABLE deleted_conversations ADD COLUMN hasta_sent_at INTEGER');
    const { changes } = connection
      .prepare(`
        UPDATE deleted_conversations SET hasta_sent_at = COALESCE(
          (SELECT MAX(sent_at) FROM messages
            WHERE messages.conversation_id = deleted_conversations.conversation_id),
          0)
      `)
      .run();
    console.log(`✅ [Migration 17] Marca de borrado en hora del servidor: ${changes} filas`);
  },
};
