export { NoticeToast } from './NoticeToast';
export { Toast, type ToastKind, type ToastProps } from './Toast';
export { useToast } from './useToast';
