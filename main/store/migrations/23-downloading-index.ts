import type { Migration } from './migration';

/** Downloads that an ended process left half done are looked up at every opening. */
export const downloadingIndex: Migration = {
  version: 23,
  name: 'add_downloading_index',
  up(connection) {
    connection.exec(`
      CREATE INDEX idx_messages_downloading ON messages (file_status)
        WHERE file_status = 'downloading'
    `);
    console.log('✅ [Migration 23] Índice parcial de descargas a medias');
  },
};
