export { forgetNotices, withdrawNotice } from './forgetNotices';
export { noticeStore, showErrorNotice, showNotice } from './noticeStore';
export {
  callNoticeOf,
  chatNoticeOf,
  requestNotificationPermission,
  showNotification,
} from './showNotification';
