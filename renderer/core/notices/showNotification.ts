import type { NoticeRequest } from '../../../bridge';
import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';

/** What the notices of a chat's messages are about. */
export const chatNoticeOf = (conversationId: string): string => `chat ${conversationId}`;

/** What a caller's notice is about: there is one for each, however often they call. */
export const callNoticeOf = (callerId: string): string => `call of ${callerId}`;

/** What the notices of a meeting are about: each makes the one before it untrue. */
export const meetingNoticeOf = (meetingId: string): string => `meeting ${meetingId}`;

/**
 * Tells the person who looks elsewhere: by the desktop, or by the page where there is none. A click brings
 * the window forward; the desktop then hands `navigateTo` to the main window.
 */
export async function showNotification(notice: NoticeRequest): Promise<void> {
  try {
    if (hasDesktop()) {
      await desktopApi.showNotification(notice);
    } else if ('Notification' in window && Notification.permission === 'granted') {
      new Notification(notice.title, { body: notice.body }).onclick = () => window.focus();
    }
  } catch (error) {
    logger.general.warn('[Notifications] No se pudo mostrar:', error);
  }
}

/** Asks the person only if they have not been asked before. */
export async function requestNotificationPermission(): Promise<NotificationPermission> {
  if (!('Notification' in window)) {
    console.warn('[Notifications] API no disponible');
    return 'denied';
  }
  if (Notification.permission !== 'default') return Notification.permission;
  const permission = await Notification.requestPermission();
  console.info('[Notifications] Permiso:', permission);
  return permission;
}
