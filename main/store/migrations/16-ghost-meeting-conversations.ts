import type { Migration } from './migration';

/** Earlier versions stored meeting chats among the conversations, where they don't belong. */
export const ghostMeetingConversations: Migration = {
  version: 16,
  name: 'drop_ghost_meeting_conversations',
  up(connection) {
    const { changes } = connection
      .prepare("DELETE FROM conversations WHERE id LIKE 'meeting\\_%' ESCAPE '\\'")
      .run();
    console.log(`✅ [Migration 16] Conversaciones fantasma de reunión quitadas: ${changes}`);
  },
};
