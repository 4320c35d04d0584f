import { useEffect } from 'react';
import {
  type ConversationSummary,
  isMeetingConversationsKey,
  useMessagesStore,
} from '../../conversations';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { chatNoticeOf, withdrawNotice } from '../../core/notices';
import { countUnread } from '../countUnread';
import { listen } from '../listen';

/** The application's icon tells how many messages wait. */
export function useBadge(): void {
  const conversations = useMessagesStore((state) => state.conversations);
  useEffect(() => {
    if (hasDesktop()) void desktopApi.setBadgeCount(countUnread(conversations));
  }, [conversations]);
}

/** What was read, here or on another device, is taken out of the desktop's list, too. */
export function useNoticesOfUnread(): void {
  useEffect(
    () =>
      useMessagesStore.subscribe(({ conversations }, { conversations: before }) => {
        if (conversations === before || !hasDesktop()) return;
        const read = before.filter(isUnread);
        if (read.length === 0) return;
        const unread = new Set(conversations.filter(isUnread).map(({ id }) => id));
        for (const { id } of read) if (!unread.has(id)) void withdrawNotice(chatNoticeOf(id));
      }),
    [],
  );
}

const isUnread = ({ unread_count }: ConversationSummary) => (unread_count ?? 0) > 0;

/** The chats of meetings are listed in the local storage, where other windows write too. */
export function useConversationListStorageSync(): void {
  useEffect(() => {
    const reload = ({ key }: StorageEvent) => {
      if (!isMeetingConversationsKey(key)) return;
      void useMessagesStore.getState().reloadGroupsAndMeetings();
    };
    return listen(window, 'storage', reload);
  }, []);
}
