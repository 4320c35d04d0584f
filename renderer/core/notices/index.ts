export { forgetNotices, withdrawNotice } from './forgetNotices';
export { noticeStore, showErrorNotice, showNotice } from './noticeStore';
export {
  callNoticeOf,
  chatNoticeOf,
  meetingNoticeOf,
  requestNotificationPermission,
  showNotification,
} from './showNotification';
