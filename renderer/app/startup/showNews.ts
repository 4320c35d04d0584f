import { syncService, useMessagesStore } from '../../conversations';
import { isWindowActive } from '../../core/helpers';
import { clearNewChatsOfBlocked } from '../../meetings';
import { GroupsStore } from '../../people';
import { tellCancelledMeanwhile } from '../listeners/meetingNotices';

/** Shows what a synchronisation has stored as if it had come over the line: also in the open chat. */
export async function showNews(): Promise<void> {
  void tellCancelledMeanwhile();
  void clearNewChatsOfBlocked();
  const { getState } = useMessagesStore;
  const openId = getState().currentConversation?.id;
  if (openId) {
    await getState().loadMessages(openId, false);
    const { currentConversation, messages, markConversationAsRead } = getState();
    const isUnread = messages.some(({ is_local, read }) => !is_local && !read);
    if (isUnread && currentConversation?.id === openId && isWindowActive()) {
      await markConversationAsRead(openId);
    }
  }
  const { changedConversations, newTexts, deletedMessages } = syncService.getState();
  await getState().loadConversations(changedConversations);
  void getState().translateNews(newTexts);
  void getState().withdrawFromNotices(deletedMessages);
}

/** The groups among the chats are read anew only when there is another group to show, or another name. */
export async function listChangedGroups(loadGroups: () => Promise<void>): Promise<void> {
  const known = JSON.stringify(GroupsStore.getState().groups);
  await loadGroups();
  if (JSON.stringify(GroupsStore.getState().groups) === known) return;
  await useMessagesStore.getState().reloadGroupsAndMeetings();
}
