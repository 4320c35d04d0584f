import type { Migration } from './migration';

export const audioTranslation: Migration = {
  version: 3,
  name: 'audio_translation_fields',
  up(connection) {
    connection.exec(`
      ALTER TABLE messages ADD COLUMN translated_audio_path TEXT;
      ALTER TABLE messages ADD COLUMN audio_translation_status TEXT;
      ALTER TABLE messages ADD COLUMN audio_translation_error TEXT;
    `);
    console.log('✅ [Migration 3] Campos de traducción de audio agregados');
  },
};
