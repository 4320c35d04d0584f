import { useEffect } from 'react';
import { isWindowActive } from '../../core/helpers';

/** What came while the person looked elsewhere is read once they look here again. */
export function useMarkReadOnFocus(
  conversationId: string,
  markConversationAsRead: (id: string) => Promise<void>,
): void {
  useEffect(() => {
    if (!conversationId) return;
    const listening = new AbortController();
    const { signal } = listening;
    const markRead = () => {
      if (isWindowActive()) void markConversationAsRead(conversationId);
    };
    document.addEventListener('visibilitychange', markRead, { signal });
    window.addEventListener('focus', markRead, { signal });
    return () => listening.abort();
  }, [conversationId, markConversationAsRead]);
}
