import { useTranslation } from 'react-i18next';
import { Button, type ButtonLook } from '../Button';
import { Dialog, type DialogSign } from '../Dialog';

export interface ConfirmDialogProps {
  /** Whoever shows it also hides it again. */
  visible: boolean;
  title: string;
  message: string;
  confirmText?: string;
  cancelText?: string;
  /** Any other type looks like `info`. */
  type?: DialogSign;
  onConfirm: () => void;
  onCancel: () => void;
  /** Escape, or a click beside the dialog, where that is no answer. */
  onClose?: () => void;
}

const BUTTONS: Record<DialogSign, ButtonLook['variant']> = {
  info: 'primary',
  warning: 'warning',
  error: 'danger',
  success: 'success',
};

/** Asks before something is done that is hard to undo. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const { visible, title, message, confirmText, cancelText, type = 'info' } = props;
  const { onConfirm, onCancel, onClose = onCancel } = props;
  const { t } = useTranslation();
  if (!visible) return null;
  const sign = type in BUTTONS ? type : 'info';
  return (
    <Dialog
      sign={sign}
      title={title}
      onClose={onClose}
      isUnsafe={props.onClose !== undefined}
      actions={
        <>
          <Button variant="outline" onClick={onCancel}>
            {cancelText || t('common.cancel')}
          </Button>
          <Button variant={BUTTONS[sign]} onClick={onConfirm}>
            {confirmText || t('common.confirm')}
          </Button>
        </>
      }
    >
      {message}
    </Dialog>
  );
}
