import type { Migration } from './migration';

/** The list of meeting chats lies in the pages' storage, which isn't encrypted: its words belong here. */
export const meetingChats: Migration = {
  version: 24,
  name: 'create_meeting_chats',
  up(connection) {
    connection.exec(
      'CREATE TABLE meeting_chats (id TEXT PRIMARY KEY, title TEXT, last_message TEXT)',
    );
    console.log('✅ [Migration 24] Los textos de los chats de reunión tienen su tabla');
  },
};
