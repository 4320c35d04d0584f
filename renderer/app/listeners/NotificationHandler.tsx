import { useEffect, useEffectEvent } from 'react';
import { useNavigate } from 'react-router';
import type { ChatRouteState } from '../../core/chatRouteState';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { asRecord } from '../../core/net';
import { AuthStore } from '../../core/session';

/** Opens what a clicked notice told of: the chat of a message, or a meeting. */
export function NotificationHandler() {
  const navigate = useNavigate();
  const user = AuthStore((state) => state.user);

  const open = useEffectEvent((target: unknown) => {
    if (!user) {
      logger.general.warn('⚠️ [NotificationHandler] Sin sesión, no se navega');
      return;
    }
    const { type, conversationId, meetingId, ...sender } = asRecord(target);
    if (type === 'meeting') navigate(`/meetings/${meetingId}`);
    if (type !== 'message' || typeof conversationId !== 'string' || !conversationId) return;
    logger.general.info('📬 [NotificationHandler] Abriendo chat:', conversationId);
    navigate(`/chat/${conversationId}`, { state: { conversationId, ...peerOf(sender) } });
  });

  useEffect(() => {
    if (hasDesktop()) return desktopApi.onNotificationClick((target) => open(target));
  }, []);

  return null;
}

function peerOf(sender: Record<string, unknown>): Omit<ChatRouteState, 'conversationId'> {
  const { isGroup, groupName, groupId, senderUsername, senderId } = sender;
  const [username, userId] = isGroup ? [groupName, groupId] : [senderUsername, senderId];
  return { username: String(username ?? ''), userId: String(userId ?? ''), isGroup: !!isGroup };
}
