import type { Migration } from './migration';

/**
 * What the service has not surely heard yet was noted among the messages, under ids that began with
 * "sin-confirmar:". Others choose the ids of their messages, so it gets a table of its own.
 *
 * Nobody but this application could store a row without a conversation at the time 0, so its id tells
 * the truth. Its text may have been corrected from outside: a deletion is put together anew from the
 * message that it is about, and a reading is told again when the conversation is next opened.
 */
export const unconfirmed: Migration = {
  version: 20,
  name: 'create_unconfirmed',
  up(connection) {
    connection.exec(`
      CREATE TABLE unconfirmed (
        event TEXT NOT NULL,
        about TEXT NOT NULL,
        payload TEXT NOT NULL,
        PRIMARY KEY (event, about)
      );

      INSERT INTO unconfirmed
      SELECT 'delete_message', own.id, json_patch('{}', json_object(
        'message_id', own.id,
        'deleter_id', own.sender_id,
        'receiver_id', NULLIF(own.receiver_id, ''),
        'group_id', NULLIF(own.group_id, '')
      ))
      FROM messages AS note
      JOIN messages AS own ON own.id = substr(note.id, length('sin-confirmar:') + 1)
      WHERE ${IS_NOTE} AND own.is_local = 1;

      DELETE FROM messages AS note WHERE ${IS_NOTE};
    `);
    console.log('✅ [Migration 20] Lo que falta por confirmar tiene su tabla');
  },
};

const IS_NOTE = `note.id GLOB 'sin-confirmar:*'
  AND note.conversation_id = '' AND note.sender_id = '' AND note.sent_at = 0`;
