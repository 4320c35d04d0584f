import type { Migration } from './migration';

export const meetingRecordingNote: Migration = {
  version: 19,
  name: 'add_meeting_recording_note',
  up(connection) {
    connection.exec('ALTER TABLE meeting_recordings ADD COLUMN note TEXT');
    console.log('✅ [Migration 19] Columna note en meeting_recordings');
  },
};
