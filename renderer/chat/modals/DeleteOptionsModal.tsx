import { useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, Dialog } from '../../core/ui';
import type { DeleteOptionsModalProps } from '../types';
import './DeleteOptionsModal.css';

/** Asks for whom messages are to be deleted. */
export function DeleteOptionsModal({ visible, ...question }: DeleteOptionsModalProps) {
  return visible && <Question {...question} />;
}

function Question(props: Omit<DeleteOptionsModalProps, 'visible'>) {
  const { messageCount: count, canDeleteForEveryone, onClose } = props;
  const { onDeleteForMe, onDeleteForEveryone } = props;
  const { t } = useTranslation();
  const cancel = useRef<HTMLButtonElement>(null);
  // Enter alone deletes nothing.
  useLayoutEffect(() => cancel.current?.focus(), []);

  const option = (title: string, description: string, choose: () => void) => (
    <button
      type="button"
      className="delete-option"
      onClick={() => {
        choose();
        onClose();
      }}
    >
      <strong>{title}</strong>
      <span>{description}</span>
    </button>
  );
  return (
    <Dialog
      title={t('chat.deleteOptions.title', { count })}
      className="delete-options"
      onClose={onClose}
      actions={
        <Button ref={cancel} variant="outline" onClick={onClose}>
          {t('common.cancel')}
        </Button>
      }
    >
      {option(
        t('chat.deleteOptions.deleteForMe'),
        t('chat.deleteOptions.deleteForMeDescription', { count }),
        onDeleteForMe,
      )}
      {canDeleteForEveryone &&
        option(
          t('chat.deleteOptions.deleteForEveryone'),
          t('chat.deleteOptions.deleteForEveryoneDescription', { count }),
          onDeleteForEveryone,
        )}
    </Dialog>
  );
}
