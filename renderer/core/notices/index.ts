export { forgetNotices } from './forgetNotices';
export { noticeStore, showErrorNotice, showNotice } from './noticeStore';
