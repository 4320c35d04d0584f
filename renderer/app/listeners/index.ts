export { DeepLinkListener } from './DeepLinkListener';
export { MeetingRemindersListener } from './MeetingRemindersListener';
export { NotificationHandler } from './NotificationHandler';
export { TrayTextsSync } from './TrayTextsSync';
export { useCallsElsewhere } from './useCallsElsewhere';
export { useNotificationPermission } from './useNotificationPermission';
