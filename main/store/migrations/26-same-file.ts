import type { Migration } from './migration';

/** Asked with every file that comes: whether it lies here already, and whether the person writes there. */
export const sameFile: Migration = {
  version: 26,
  name: 'add_same_file_indexes',
  up(connection) {
    connection.exec(`
      CREATE INDEX idx_messages_file_id ON messages (file_id) WHERE file_id IS NOT NULL;
      CREATE INDEX idx_messages_own ON messages (conversation_id) WHERE is_local = 1;
    `);
    console.log('✅ [Migration 26] Índices de los archivos ya bajados y de lo que uno ha escrito');
  },
};
