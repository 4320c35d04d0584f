import { X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, IconButton } from '../../core/ui';
import './AvatarPreview.css';

interface AvatarPreviewProps {
  onChange: () => void;
  onClose: () => void;
  /** The picture, or what stands for it. */
  children: ReactNode;
}

/** The picture, large and alone in the darkened window. */
export function AvatarPreview({ onChange, onClose, children }: AvatarPreviewProps) {
  const { t } = useTranslation();
  const layer = useRef<HTMLDialogElement>(null);

  useLayoutEffect(() => {
    const element = layer.current;
    element?.showModal();
    return () => element?.close();
  }, []);

  const closeFromBeside = ({ target, currentTarget }: MouseEvent) => {
    if (target === currentTarget) onClose();
  };
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does what a click beside the picture does.
    <dialog
      ref={layer}
      className="avatar-preview stage"
      aria-label={t('avatarPicker.changePhoto')}
      onClick={closeFromBeside}
      onCancel={(event) => {
        event.preventDefault();
        onClose();
      }}
    >
      <IconButton label={t('common.close')} className="avatar-preview-close" onClick={onClose}>
        <X size={20} />
      </IconButton>
      <span className="avatar-picker-face">{children}</span>
      <Button variant="primary" onClick={onChange}>
        {t('avatarPicker.changePhoto')}
      </Button>
    </dialog>
  );
}
