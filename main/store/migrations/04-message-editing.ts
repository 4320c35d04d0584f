import type { Migration } from './migration';

export const messageEditing: Migration = {
  version: 4,
  name: 'message_editing_field',
  up(connection) {
    connection.exec('ALTER TABLE messages ADD COLUMN edited_at INTEGER');
    console.log('✅ [Migration 4] Campo edited_at agregado');
  },
};
