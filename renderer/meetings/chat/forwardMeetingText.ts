import i18next from 'i18next';
import { useMessagesStore } from '../../conversations';
import { showErrorNotice } from '../../core/notices';
import { currentAccountId } from '../../core/session';
import { GroupsDB, watchAccount } from '../../store';

/** Sends a text of a meeting on, as a new one of the person's own. The store tells what didn't go. */
export async function forwardMeetingText(text: string, recipientIds: string[]): Promise<void> {
  // The file belongs to the meeting: others would not get it from the service.
  if (!text) return showErrorNotice(i18next.t('call.chat.forwardNeedsText'));
  const isSameAccount = watchAccount();
  const groups = await GroupsDB.getInstance()
    .getUserGroups(currentAccountId() ?? '')
    .catch(() => null);
  if (!groups) return showErrorNotice(i18next.t('chat.forwardFailed'));
  for (const id of recipientIds) {
    if (!isSameAccount()) return;
    const { sendGroupMessage, sendMessage } = useMessagesStore.getState();
    const isGroup = groups.some((group) => group.id === id);
    await (isGroup ? sendGroupMessage : sendMessage)(id, text);
  }
}
