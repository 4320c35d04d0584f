import { takeMeetingConversations, useMessagesStore } from '../../conversations';
import type { MeetingRecord } from '../../core/meetings';
import { currentAccountId } from '../../core/session';

/** Each meeting has a chat, which stands in the list of chats under its name. */
export function listChats(meetings: MeetingRecord[]): void {
  takeMeetingConversations(currentAccountId(), meetings);
  void useMessagesStore.getState().loadConversations([]);
}
