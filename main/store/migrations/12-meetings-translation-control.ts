import { addMissingColumn, type Migration } from './migration';

export const meetingsTranslationControl: Migration = {
  version: 12,
  name: 'add_meetings_translation_control',
  up(connection) {
    addMissingColumn(
      connection,
      'meetings',
      'translation_control',
      "TEXT NOT NULL DEFAULT 'organizer'",
    );
    addMissingColumn(connection, 'meetings', 'link_enabled', 'INTEGER NOT NULL DEFAULT 1');
    console.log('✅ [Migration 12] meetings: translation_control y link_enabled');
  },
};
