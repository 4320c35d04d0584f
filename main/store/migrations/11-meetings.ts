import type { Migration } from './migration';

export const meetings: Migration = {
  version: 11,
  name: 'add_meetings_tables',
  up(connection) {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS meetings (
        id TEXT PRIMARY KEY,
        join_code TEXT NOT NULL UNIQUE,
        title TEXT NOT NULL,
        description TEXT,
        organizer_user_id TEXT NOT NULL,
        organizer_name TEXT,
        starts_at INTEGER NOT NULL,
        ends_at INTEGER NOT NULL,
        timezone TEXT NOT NULL,
        recurrence TEXT,
        join_url TEXT NOT NULL,
        passcode TEXT,
        lobby_enabled INTEGER NOT NULL DEFAULT 1,
        guests_allowed INTEGER NOT NULL DEFAULT 1,
        translation_enabled INTEGER NOT NULL DEFAULT 1,
        languages TEXT,
        status TEXT NOT NULL DEFAULT 'scheduled',
        my_rsvp TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL,
        deleted_at INTEGER
      );
      CREATE TABLE IF NOT EXISTS meeting_participants (
        meeting_id TEXT NOT NULL,
        participant_key TEXT NOT NULL,
        user_id TEXT,
        email TEXT,
        display_name TEXT,
        avatar_url TEXT,
        role TEXT NOT NULL DEFAULT 'attendee',
        rsvp TEXT,
        PRIMARY KEY (meeting_id, participant_key)
      );
      CREATE INDEX IF NOT EXISTS idx_meetings_starts ON meetings (starts_at);
      CREATE INDEX IF NOT EXISTS idx_meetings_code ON meetings (join_code);
      CREATE INDEX IF NOT EXISTS idx_meetings_status ON meetings (status);
      CREATE INDEX IF NOT EXISTS idx_meeting_participants_meeting
        ON meeting_participants (meeting_id);
      CREATE INDEX IF NOT EXISTS idx_meeting_participants_user ON meeting_participants (user_id);
    `);
    console.log('✅ [Migration 11] Tablas meetings y meeting_participants creadas');
  },
};
