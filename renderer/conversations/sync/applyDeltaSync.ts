/*
 * Applies a sync answer to the local database step by step: conversations, groups with their
 * members, messages, and then the meetings. The steps are awaited one after another, and `run`
 * goes through them to check the account and to collect the changed conversations. The unread
 * counts come after the messages, because they are counted from what is stored by then.
 */
import { GroupsDB, MessagesDatabase } from '../../store';
import { applyLatestMeetingMessages } from '../meetingChats';
import { patchSyncConversation } from './conversations';
import { patchSyncGroup, storeSyncGroupMembers } from './groups';
import { applySyncMeetingChanges, lastMeetingMessages } from './meetings';
import { deleteSyncMessages, patchSyncMessages, storeSyncMessages } from './messages';
import { changesOf, memberChangesOf, messageChangesOf, type SyncResponse } from './syncAnswer';
import type { SyncRun } from './syncRun';

/** Writes what has changed since the last run. */
export async function applyDeltaSync(answer: SyncResponse, run: SyncRun): Promise<void> {
  const conversations = changesOf(answer.conversations);
  for (const item of conversations.updated) await patchSyncConversation(item, run);
  for (const id of conversations.deleted) {
    // Checked again for each id, as the account may have changed during the await before it.
    run.checkAccount();
    await MessagesDatabase.getInstance().deleteConversation(id);
  }

  const groups = changesOf(answer.groups);
  for (const item of groups.updated) await patchSyncGroup(item, run);
  for (const id of groups.deleted) {
    run.checkAccount();
    await GroupsDB.getInstance().deleteGroup(id);
  }
  await storeSyncGroupMembers(memberChangesOf(answer.group_members), run);

  const messages = messageChangesOf(answer.messages);
  // New ones go in first, so an update or deletion in the same answer finds the message it is
  // meant for.
  await storeSyncMessages(messages.new, run);
  await patchSyncMessages(messages.updated, run);
  await deleteSyncMessages(messages.deleted, run);
  run.checkAccount();
  applyLatestMeetingMessages(run.userId, lastMeetingMessages(messages.new));

  const updated = conversations.updated.map(({ id }) => id);
  // The answer's own counts may be older than what was read or came meanwhile.
  const counted = await MessagesDatabase.getInstance().countUnreadAgain({
    conversationIds: updated,
    messageIds: [
      ...[...messages.new, ...messages.updated].map(({ id }) => id),
      ...messages.deleted,
    ],
  });
  // An id can be in here twice, for instance when an updated conversation was also counted again.
  run.changedConversations.push(...updated, ...conversations.deleted, ...counted);
  if (answer.meetings) applySyncMeetingChanges(answer.meetings, run);
}
