import { noticeStore } from '../../notices';
import { Toast, type ToastProps } from './Toast';

/** Shows the window's one passing notice. */
export function NoticeToast({ duration }: Pick<ToastProps, 'duration'>) {
  const notice = noticeStore((state) => state.aviso);
  const hide = noticeStore((state) => state.ocultar);
  return (
    <Toast
      // Each notice stays its full time, also one that repeats the last.
      key={notice?.numero}
      visible={notice !== null}
      message={notice?.mensaje ?? ''}
      type={notice?.tipo ?? 'info'}
      onHide={hide}
      duration={notice?.duracion ?? duration}
    />
  );
}
