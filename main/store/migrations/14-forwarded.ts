import { addMissingColumn, type Migration } from './migration';

export const forwarded: Migration = {
  version: 14,
  name: 'add_forwarded',
  up(connection) {
    addMissingColumn(connection, 'messages', 'forwarded', 'INTEGER');
    console.log('✅ [Migration 14] Campo forwarded agregado');
  },
};
