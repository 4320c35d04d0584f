import { useEffect } from 'react';
import { isMeetingConversationsKey, useMessagesStore } from '../../conversations';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { countUnread } from '../countUnread';
import { listen } from '../listen';

/** The application's icon tells how many messages wait. */
export function useBadge(): void {
  const conversations = useMessagesStore((state) => state.conversations);
  useEffect(() => {
    if (hasDesktop()) void desktopApi.setBadgeCount(countUnread(conversations));
  }, [conversations]);
}

/** The chats of meetings are listed in the local storage, where other windows write too. */
export function useConversationListStorageSync(): void {
  useEffect(() => {
    const reload = ({ key }: StorageEvent) => {
      if (!isMeetingConversationsKey(key)) return;
      void useMessagesStore.getState().loadConversations([]);
    };
    return listen(window, 'storage', reload);
  }, []);
}
