import type { Migration } from './migration';

export const readBy: Migration = {
  version: 9,
  name: 'add_read_by_field',
  up(connection) {
    connection.exec('ALTER TABLE messages ADD COLUMN read_by TEXT');
    console.log('✅ [Migration 9] Campo read_by agregado');
  },
};
