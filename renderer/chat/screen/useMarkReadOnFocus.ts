import { useEffect } from 'react';
import { followLook } from '../../core/helpers';

/** What came while the person looked elsewhere is read once they look here again. */
export function useMarkReadOnFocus(
  conversationId: string,
  markConversationAsRead: (id: string) => Promise<void>,
): void {
  useEffect(() => {
    if (!conversationId) return;
    return followLook((isLooking) => {
      if (isLooking) void markConversationAsRead(conversationId);
    });
  }, [conversationId, markConversationAsRead]);
}
