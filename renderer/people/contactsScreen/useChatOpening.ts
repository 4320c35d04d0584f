import { useCallback } from 'react';
import { useNavigate } from 'react-router';
import type { ChatRouteState } from '../../core/chatRouteState';
import { logger } from '../../core/log';
import { currentAccountId } from '../../core/session';
import { directConversationId } from '../../store';
import { type Contact, contactUserId } from '../contact';

export function useChatOpening(): (contact: Contact) => void {
  const navigate = useNavigate();
  return useCallback(
    (contact: Contact) => {
      const ownId = currentAccountId();
      const userId = contactUserId(contact);
      if (!ownId) logger.contacts.warn('No user ID available');
      if (!ownId || !userId) return;
      const conversationId = directConversationId(ownId, userId);
      const { username } = contact;
      const state: ChatRouteState = { conversationId, username, userId, isGroup: false };
      navigate(`/chat/${conversationId}`, { state });
    },
    [navigate],
  );
}
