import { desktopApi, hasDesktop } from '../../core/desktop';

interface PageNotification {
  title: string;
  body: string;
  silent?: boolean;
  onClick?: () => void;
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

/** False when the page could not show it itself: then a click only brings the window forward. */
export function showNotification(notification: PageNotification): boolean {
  const { title, body, silent = false, onClick } = notification;
  if ('Notification' in window && Notification.permission === 'granted') {
    try {
      new Notification(title, { body, silent }).onclick = () => {
        window.focus();
        onClick?.();
      };
      return true;
    } catch (error) {
      console.warn('[Notifications] Web API falló, usando fallback:', error);
    }
  }
  if (hasDesktop()) void desktopApi.showNotification({ title, body, silent });
  return false;
}
