import type { Migration } from './migration';

/** Pending messages are looked up at every connection; the index holds only those few rows. */
export const pendingIndex: Migration = {
  version: 15,
  name: 'add_pending_index',
  up(connection) {
    connection.exec(`
      CREATE INDEX IF NOT EXISTS idx_messages_pending
        ON messages (sent_at) WHERE send_status = 'pending'
    `);
    console.log('✅ [Migration 15] Índice parcial de envíos pendientes');
  },
};
