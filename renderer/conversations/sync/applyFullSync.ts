import { applyLatestMeetingMessages } from '../meetingChats';
import { storeSyncConversations } from './conversations';
import { storeSyncGroupMembers, storeSyncGroups } from './groups';
import { applySyncMeetingList, lastMeetingMessages } from './meetings';
import { storeSyncMessages } from './messages';
import { applyServerUnreadCount, reconcileOwnReceipts, withReadMarks } from './readState';
import {
  listOf,
  type SyncConversation,
  type SyncGroup,
  type SyncMeeting,
  type SyncMember,
  type SyncMessage,
  type SyncResponse,
} from './syncAnswer';
import type { SyncRun } from './syncRun';

const STEPS = 6;

/** Writes one page of everything into the database and the list of meeting chats. */
export async function applyFullSync(
  answer: SyncResponse,
  run: SyncRun,
  onProgress: (percent: number, text: string) => void,
  isFirstPage = true,
): Promise<void> {
  const conversations = listOf<SyncConversation>(answer.conversations);
  const groups = listOf<SyncGroup>(answer.groups);
  const messages = listOf<SyncMessage>(answer.messages);
  let step = 0;
  const begin = (text: string) => {
    step += 1;
    onProgress((step * 100) / STEPS, text);
  };

  if (conversations.length > 0) begin('Sincronizando conversaciones...');
  await storeSyncConversations(conversations, run);
  if (groups.length > 0) begin('Sincronizando grupos...');
  await storeSyncGroups(groups, run);
  begin('Sincronizando miembros...');
  await storeSyncGroupMembers(listOf<SyncMember>(answer.group_members), run, { areAll: true });

  if (messages.length > 0) {
    begin('Sincronizando mensajes...');
    // At once: a receipt that comes while the messages are being stored is newer than this answer.
    await reconcileOwnReceipts(messages, run);
    await storeSyncMessages(withReadMarks(messages, [...conversations, ...groups], run), run);
    // Each stored message has changed its conversation. The service knows better.
    await storeSyncConversations(conversations, run);
    for (const { id, unread_count } of [...conversations, ...groups]) {
      await applyServerUnreadCount(id, unread_count, run);
    }
  }

  if (answer.meetings) {
    begin('Sincronizando reuniones...');
    applySyncMeetingList(listOf<SyncMeeting>(answer.meetings), run, isFirstPage);
  }
  applyLatestMeetingMessages(run.userId, lastMeetingMessages(messages));
}
