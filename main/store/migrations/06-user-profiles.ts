import type { Migration } from './migration';

export const userProfiles: Migration = {
  version: 6,
  name: 'user_profile_fields',
  up(connection) {
    connection.exec(`
      ALTER TABLE conversations ADD COLUMN display_name TEXT;
      ALTER TABLE conversations ADD COLUMN avatar_url TEXT;
      ALTER TABLE conversations ADD COLUMN preferred_language TEXT;
      ALTER TABLE conversations ADD COLUMN is_group INTEGER DEFAULT 0;
      ALTER TABLE group_members ADD COLUMN display_name TEXT;
      ALTER TABLE group_members ADD COLUMN avatar_url TEXT;
      ALTER TABLE group_members ADD COLUMN preferred_language TEXT;
    `);
    console.log('✅ [Migration 6] Campos de perfil de usuario agregados');
  },
};
