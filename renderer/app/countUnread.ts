import type { ConversationSummary } from '../conversations';

export function countUnread(conversations: ConversationSummary[]): number {
  return conversations.reduce((sum, { unread_count }) => sum + (unread_count ?? 0), 0);
}
