export { noticeStore, showErrorNotice, showNotice } from './noticeStore';
