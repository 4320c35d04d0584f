export { forgetNotices } from './forgetNotices';
export { noticeStore, showErrorNotice, showNotice } from './noticeStore';
export { requestNotificationPermission, showNotification } from './showNotification';
