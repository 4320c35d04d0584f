import type { Migration } from './migration';

export const meetingRecordings: Migration = {
  version: 18,
  name: 'create_meeting_recordings',
  up(connection) {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS meeting_recordings (
        id INTEGER PRIMARY KEY,
        file_path TEXT NOT NULL,
        name TEXT NOT NULL,
        duration_seconds INTEGER NOT NULL DEFAULT 0,
        bytes INTEGER NOT NULL DEFAULT 0,
        state TEXT NOT NULL DEFAULT 'guardada' CHECK (state IN (
          'grabando', 'pausada', 'guardada', 'subiendo', 'encargada', 'lista', 'fallida')),
        sources TEXT,
        acta_language TEXT,
        with_acta INTEGER NOT NULL DEFAULT 0,
        acta_email TEXT,
        job_id INTEGER,
        job_opened_at INTEGER,
        uploaded_up_to INTEGER,
        failure_reason TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_meeting_recordings_created
        ON meeting_recordings (created_at DESC);
      CREATE INDEX IF NOT EXISTS idx_meeting_recordings_state ON meeting_recordings (state);
    `);
    console.log('✅ [Migration 18] Tabla meeting_recordings creada');
  },
};
