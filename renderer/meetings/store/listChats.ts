import {
  clearMeetingConversation,
  readMeetingConversations,
  takeMeetingConversations,
  useMessagesStore,
} from '../../conversations';
import type { MeetingRecord } from '../../core/meetings';
import { currentAccountId } from '../../core/session';
import { ContactsStore } from '../../people';

/** Each meeting has a chat, which stands in the list of chats under its name. */
export function listChats(meetings: MeetingRecord[]): void {
  takeMeetingConversations(currentAccountId(), meetings);
  const { estaBloqueado } = ContactsStore.getState();
  clearUnwritten(meetings.filter(({ organizerUserId }) => estaBloqueado(organizerUserId)));
  void useMessagesStore.getState().reloadGroupsAndMeetings();
}

/** Takes chats off the list in which nobody has written yet. They come back with the first message. */
export function clearUnwritten(meetings: MeetingRecord[]): void {
  const myId = currentAccountId();
  const ids = new Set(meetings.map(({ id }) => id));
  for (const { id, lastMessageTime } of readMeetingConversations(myId)) {
    if (ids.has(id) && lastMessageTime === null) clearMeetingConversation(myId, id);
  }
}
