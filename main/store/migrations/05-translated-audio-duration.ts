import type { Migration } from './migration';

export const translatedAudioDuration: Migration = {
  version: 5,
  name: 'translated_audio_duration_field',
  up(connection) {
    connection.exec('ALTER TABLE messages ADD COLUMN translated_audio_duration INTEGER');
    console.log('✅ [Migration 5] Campo translated_audio_duration agregado');
  },
};
