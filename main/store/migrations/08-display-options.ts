import type { Migration } from './migration';

export const displayOptions: Migration = {
  version: 8,
  name: 'add_display_options',
  up(connection) {
    connection.exec('ALTER TABLE messages ADD COLUMN display_options TEXT');
    console.log('✅ [Migration 8] Campo display_options agregado');
  },
};
