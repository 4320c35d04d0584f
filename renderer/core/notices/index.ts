export { type NoticeKind, noticeStore, showErrorNotice, showNotice } from './noticeStore';
