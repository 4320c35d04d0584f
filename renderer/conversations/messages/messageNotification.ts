import { hasDesktop } from '../../core/desktop';
import { isWindowActive } from '../../core/helpers';
import { logger } from '../../core/log';
import { chatNoticeOf, requestNotificationPermission, showNotification } from '../../core/notices';

export interface MessageNotificationRequest {
  messageId: string;
  conversationId: string;
  senderId: string;
  senderUsername: string;
  messageText: string;
  /** The one that is open in the window. */
  currentConversationId: string | null;
  isGroup: boolean;
  groupId?: string | null;
  groupName?: string | null;
  /** A message that was taken back: there is a notice only where its own still stands, and it makes no sound. */
  insteadOf?: string;
}

/** Tells the person of a message that they may not see. */
export class MessageNotification {
  constructor() {
    // A guest's browser would ask about notices as soon as the room of a meeting loads.
    if (hasDesktop()) void this.checkPermissions();
  }

  async checkPermissions(): Promise<void> {
    const answer = (await this.requestPermissions()) ? 'concedidos' : 'denegados';
    logger.messaging.log('[MessageNotification] Permisos:', answer);
  }

  async requestPermissions(): Promise<boolean> {
    try {
      return (await requestNotificationPermission()) === 'granted';
    } catch (error) {
      logger.messaging.error('❌ [MessageNotification] Error solicitando permisos:', error);
      return false;
    }
  }

  /** Not for what the person is looking at. */
  shouldShowNotification(conversationId: string, currentConversationId: string | null): boolean {
    return !isWindowActive() || conversationId !== currentConversationId;
  }

  async showMessageNotification(request: MessageNotificationRequest): Promise<void> {
    const { conversationId, currentConversationId, isGroup, senderUsername } = request;
    if (!this.shouldShowNotification(conversationId, currentConversationId)) return;
    const title = (isGroup && request.groupName) || `@${senderUsername}`;
    const body = isGroup ? `${senderUsername}: ${request.messageText}` : request.messageText;
    if (!hasDesktop() && !(await this.requestPermissions())) {
      logger.messaging.warn('[MessageNotification] No hay permisos para mostrar notificaciones');
      return;
    }
    const { messageId, insteadOf, senderId, groupId, groupName } = request;
    const chat = { conversationId, senderId, senderUsername, isGroup, groupId, groupName };
    const about = chatNoticeOf(conversationId);
    const navigateTo = { type: 'message', ...chat };
    const silent = insteadOf !== undefined;
    await showNotification({ title, body, silent, about, messageId, insteadOf, navigateTo });
  }

  cancelNotification(id: string): void {
    logger.messaging.log('[MessageNotification] Cancelar notificación:', id, '(no soportado)');
  }
}

export const messageNotification = new MessageNotification();
