import type { Migration } from './migration';

export const deletedConversations: Migration = {
  version: 10,
  name: 'add_deleted_conversations_table',
  up(connection) {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS deleted_conversations (
        conversation_id TEXT PRIMARY KEY,
        deleted_at INTEGER NOT NULL
      )
    `);
    console.log('✅ [Migration 10] Tabla deleted_conversations creada');
  },
};
