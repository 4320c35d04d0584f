import { useEffect } from 'react';
import { isMeetingConversationsKey, useMessagesStore } from '../../conversations';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { listen } from '../listen';

/** The application's icon tells how many messages wait. */
export function useBadge(): void {
  const conversations = useMessagesStore((state) => state.conversations);
  useEffect(() => {
    const unread = conversations.reduce((sum, { unread_count }) => sum + (unread_count ?? 0), 0);
    if (hasDesktop()) void desktopApi.setBadgeCount(unread);
  }, [conversations]);
}

/** The chats of meetings are listed in the local storage, where other windows write too. */
export function useConversationListStorageSync(): void {
  useEffect(() => {
    const reload = ({ key }: StorageEvent) => {
      if (!isMeetingConversationsKey(key)) return;
      void useMessagesStore.getState().loadConversations();
    };
    return listen(window, 'storage', reload);
  }, []);
}
