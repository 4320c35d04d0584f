import type { Migration } from './migration';

/** By it a device learns that another one has made the passcode anew. */
export const passcodeTime: Migration = {
  version: 27,
  name: 'add_meeting_passcode_time',
  up(connection) {
    connection.exec('ALTER TABLE meetings ADD COLUMN passcode_made_at INTEGER');
    console.log('✅ [Migration 27] Hora de la contraseña de las reuniones');
  },
};
