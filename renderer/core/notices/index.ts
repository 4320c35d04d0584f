export { forgetNotices, withdrawNotice } from './forgetNotices';
export { noticeStore, showErrorNotice, showNotice } from './noticeStore';
export { callNoticeOf, requestNotificationPermission, showNotification } from './showNotification';
