import type { Migration } from './migration';

export const groupMembersCache: Migration = {
  version: 2,
  name: 'group_members_cache',
  up(connection) {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS group_members_cache (
        group_id TEXT NOT NULL,
        user_id TEXT NOT NULL,
        username TEXT NOT NULL,
        display_name TEXT,
        avatar_url TEXT,
        preferred_language TEXT,
        is_online INTEGER DEFAULT 0,
        cached_at INTEGER NOT NULL,
        PRIMARY KEY (group_id, user_id),
        FOREIGN KEY (group_id) REFERENCES groups (id) ON DELETE CASCADE
      );
      CREATE INDEX IF NOT EXISTS idx_group_members_cache_user_id ON group_members_cache (user_id);
      CREATE INDEX IF NOT EXISTS idx_group_members_cache_group_id ON group_members_cache (group_id);
    `);
    console.log('✅ [Migration 2] Tabla group_members_cache creada');
  },
};
