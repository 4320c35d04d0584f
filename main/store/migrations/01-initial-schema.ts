import type { Migration } from './migration';

export const initialSchema: Migration = {
  version: 1,
  name: 'initial_schema',
  up(connection) {
    connection.exec(`
      CREATE TABLE IF NOT EXISTS messages (
        id TEXT PRIMARY KEY,
        conversation_id TEXT NOT NULL,
        sender_id TEXT NOT NULL,
        receiver_id TEXT NOT NULL,
        text TEXT NOT NULL,
        sent_at INTEGER NOT NULL,
        delivered INTEGER DEFAULT 0,
        read INTEGER DEFAULT 0,
        is_local INTEGER DEFAULT 0,
        deleted_at INTEGER,
        message_type TEXT DEFAULT 'text',
        file_id TEXT,
        file_url TEXT,
        thumbnail_url TEXT,
        thumbnail_local_path TEXT,
        file_local_path TEXT,
        file_status TEXT DEFAULT 'pending',
        file_download_progress INTEGER DEFAULT 0,
        metadata TEXT,
        expires_at INTEGER,
        link_preview TEXT,
        detected_language TEXT,
        detection_confidence REAL,
        translated_text TEXT,
        translated_to TEXT,
        translation_timestamp INTEGER,
        replied_to_message_id TEXT,
        conversation_type TEXT DEFAULT 'direct',
        group_id TEXT,
        sender_username TEXT
      );
      CREATE TABLE IF NOT EXISTS conversations (
        id TEXT PRIMARY KEY,
        user_id TEXT NOT NULL UNIQUE,
        username TEXT NOT NULL,
        avatar TEXT,
        last_message TEXT,
        last_message_time INTEGER,
        unread_count INTEGER DEFAULT 0
      );
      CREATE INDEX IF NOT EXISTS idx_conversation_sent ON messages (conversation_id, sent_at DESC);
      CREATE INDEX IF NOT EXISTS idx_sender_id ON messages (sender_id);
      CREATE INDEX IF NOT EXISTS idx_sent_at ON messages (sent_at DESC);
      CREATE INDEX IF NOT EXISTS idx_message_status ON messages (is_local, delivered, read);
      CREATE INDEX IF NOT EXISTS idx_conversation_type ON messages (conversation_type);
      CREATE INDEX IF NOT EXISTS idx_group_id ON messages (group_id, sent_at DESC);
      CREATE INDEX IF NOT EXISTS idx_replied_to ON messages (replied_to_message_id);
      CREATE INDEX IF NOT EXISTS idx_conversations_user_id ON conversations (user_id);
      CREATE INDEX IF NOT EXISTS idx_conversations_time ON conversations (last_message_time DESC);
      CREATE INDEX IF NOT EXISTS idx_conversations_unread ON conversations (unread_count);

      CREATE TABLE IF NOT EXISTS groups (
        id TEXT PRIMARY KEY,
        name TEXT NOT NULL,
        description TEXT,
        avatar_url TEXT,
        created_by TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL,
        show_member_left INTEGER DEFAULT 1,
        show_member_removed INTEGER DEFAULT 1,
        show_member_added INTEGER DEFAULT 1
      );
      CREATE TABLE IF NOT EXISTS group_members (
        group_id TEXT NOT NULL,
        user_id TEXT NOT NULL,
        username TEXT NOT NULL,
        role TEXT NOT NULL DEFAULT 'member',
        joined_at INTEGER NOT NULL,
        PRIMARY KEY (group_id, user_id),
        FOREIGN KEY (group_id) REFERENCES groups (id) ON DELETE CASCADE
      );
      CREATE INDEX IF NOT EXISTS idx_group_members_user_id ON group_members (user_id);
      CREATE INDEX IF NOT EXISTS idx_group_members_group_id ON group_members (group_id);
      CREATE INDEX IF NOT EXISTS idx_group_members_group_role ON group_members (group_id, role);
      CREATE INDEX IF NOT EXISTS idx_groups_created_by ON groups (created_by);
      CREATE INDEX IF NOT EXISTS idx_groups_created_at ON groups (created_at DESC);
    `);
    console.log('✅ [Migration 1] Esquema inicial completo creado');
  },
};
