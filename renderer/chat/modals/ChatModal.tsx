import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { Button, Dialog, moveFocus } from '../../core/ui';
import './ChatModal.css';

interface ChatModalProps {
  title: string;
  children: ReactNode;
  /** After the button that closes it. */
  action?: ReactNode;
  onClose(): void;
}

/** A dialog with something to choose or to read; closing it changes nothing. */
export function ChatModal({ title, children, action, onClose }: ChatModalProps) {
  const { t } = useTranslation();
  return (
    <Dialog
      title={title}
      className="chat-modal"
      onClose={onClose}
      actions={
        <>
          <Button variant="outline" onClick={onClose}>
            {t('common.close')}
          </Button>
          {action}
        </>
      }
    >
      {children}
    </Dialog>
  );
}

/** Buttons, one below the other. The arrows lead from one to the next. */
export function ChoiceList({ children }: { children: ReactNode }) {
  return (
    <ul
      className="chat-modal-list"
      onKeyDown={(event) => moveFocus(event, [...event.currentTarget.querySelectorAll('button')])}
    >
      {children}
    </ul>
  );
}
