import type { Migration } from './migration';

export const audioTranscription: Migration = {
  version: 7,
  name: 'audio_transcription_fields',
  up(connection) {
    connection.exec(`
      ALTER TABLE messages ADD COLUMN transcription_text TEXT;
      ALTER TABLE messages ADD COLUMN transcription_language TEXT;
      ALTER TABLE messages ADD COLUMN transcription_status TEXT;
      ALTER TABLE messages ADD COLUMN transcription_error TEXT;
    `);
    console.log('✅ [Migration 7] Campos de transcripción de audio agregados');
  },
};
