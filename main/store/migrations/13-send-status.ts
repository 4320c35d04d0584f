import { addMissingColumn, type Migration } from './migration';

export const sendStatus: Migration = {
  version: 13,
  name: 'add_send_status',
  up(connection) {
    addMissingColumn(connection, 'messages', 'send_status', 'TEXT');
    console.log('✅ [Migration 13] Campo send_status agregado');
  },
};
