export { DeepLinkListener } from './DeepLinkListener';
export { MeetingRemindersListener } from './MeetingRemindersListener';
export { NotificationHandler } from './NotificationHandler';
export { TrayTextsSync } from './TrayTextsSync';
export { useNotificationPermission } from './useNotificationPermission';
