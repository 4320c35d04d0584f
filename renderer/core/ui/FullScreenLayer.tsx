import { type ComponentProps, type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { classNames } from './classNames';
import { closeDialog } from './holdBackFocus';
import { ignorePointer } from './ignorePointer';
import './FullScreenLayer.css';

export interface FullScreenLayerProps extends Omit<ComponentProps<'dialog'>, 'onClose' | 'ref'> {
  /** Its name. */
  label: string;
  /** Escape. */
  onClose(): void;
}

/** Covers the window for a picture or video, as long as it is there. Then the focus goes back. */
export function FullScreenLayer(props: FullScreenLayerProps) {
  const { label, onClose, className, onClick, onKeyDown, ...rest } = props;
  const layer = useRef<HTMLDialogElement>(null);

  useLayoutEffect(() => {
    const element = layer.current;
    element?.showModal();
    ignorePointer(element);
    // Itself, and not its first button, which would stay in sight over the picture.
    element?.focus();
    return () => closeDialog(element);
  }, []);

  const handleKey = (event: KeyboardEvent<HTMLDialogElement>) => {
    // The keys of the chat behind it mean other things.
    event.stopPropagation();
    onKeyDown?.(event);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    onClose();
  };

  return (
    <dialog
      {...rest}
      ref={layer}
      tabIndex={-1}
      aria-label={label}
      className={classNames('full-screen-layer stage', className)}
      onKeyDown={handleKey}
      onClick={(event) => {
        event.stopPropagation();
        onClick?.(event);
      }}
      onCancel={(event) => {
        event.preventDefault();
        onClose();
      }}
    />
  );
}
