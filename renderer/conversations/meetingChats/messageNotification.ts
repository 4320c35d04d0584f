import { desktopApi, hasDesktop } from '../../core/desktop';
import { isWindowActive } from '../../core/helpers';
import { logger } from '../../core/log';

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
}

/** Tells the person of a message that they may not see. The desktop shows it, else the page itself. */
export class MessageNotification {
  private permissionGranted = false;

  constructor() {
    // A guest's browser would ask about notices as soon as the room of a meeting loads.
    if (hasDesktop()) void this.checkPermissions();
  }

  async checkPermissions(): Promise<void> {
    if (!canNotify()) {
      logger.messaging.warn('[MessageNotification] Notifications API no soportada');
      return;
    }
    if (Notification.permission === 'default') await this.requestPermissions();
    else this.permissionGranted = Notification.permission === 'granted';
    const answer = this.permissionGranted ? 'concedidos' : 'denegados';
    logger.messaging.log('[MessageNotification] Permisos:', answer);
  }

  async requestPermissions(): Promise<boolean> {
    try {
      this.permissionGranted =
        canNotify() && (await Notification.requestPermission()) === 'granted';
    } catch (error) {
      logger.messaging.error('❌ [MessageNotification] Error solicitando permisos:', error);
      this.permissionGranted = false;
    }
    return this.permissionGranted;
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
    try {
      if (hasDesktop()) {
        const { senderId, groupId, groupName } = request;
        const chat = { conversationId, senderId, senderUsername, isGroup, groupId, groupName };
        const navigateTo = { type: 'message', ...chat };
        await desktopApi.showNotification({ title, body, silent: false, navigateTo });
      } else if (this.permissionGranted || (await this.requestPermissions())) {
        new Notification(title, { body, silent: false }).onclick = () => window.focus();
      } else {
        logger.messaging.warn('[MessageNotification] No hay permisos para mostrar notificaciones');
      }
    } catch (error) {
      logger.messaging.error('❌ [MessageNotification] Error mostrando notificación:', error);
    }
  }

  cancelNotification(id: string): void {
    logger.messaging.log('[MessageNotification] Cancelar notificación:', id, '(no soportado)');
  }
}

export const messageNotification = new MessageNotification();

function canNotify(): boolean {
  return 'Notification' in globalThis;
}
