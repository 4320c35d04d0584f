import { Phone, PhoneOff } from 'lucide-react';
import { type ReactNode, useId, useLayoutEffect, useRef } from 'react';
import { AnswerButton, closeDialog, ignorePointer } from '../../core/ui';
import { ringsBeside } from './ringsBeside';
import './RingingDialog.css';

export interface RingingDialogProps {
  /** What rings. */
  title: string;
  /** Who calls. */
  name: string;
  avatar: ReactNode;
  /** Above the title. */
  about?: ReactNode;
  /** Below the title. */
  children?: ReactNode;
  /** Between the two answers. */
  choice?: ReactNode;
  declineLabel: string;
  acceptLabel: string;
  /** Who has accepted can still turn away from it. */
  isAnswering?: boolean;
  onAccept(): void;
  onReject(): void;
}

/** Over everything else for as long as it rings, or in a corner beside a call. */
export function RingingDialog(props: RingingDialogProps) {
  const card = useRef<HTMLDialogElement>(null);
  const id = useId();
  useLayoutEffect(() => {
    const element = card.current;
    if (ringsBeside()) element?.show();
    else element?.showModal();
    ignorePointer(element);
    // Whoever was typing must neither accept nor decline with the next key.
    element?.focus();
    return () => closeDialog(element);
  }, []);

  return (
    <dialog
      ref={card}
      className="ringing-dialog stage"
      tabIndex={-1}
      aria-labelledby={`${id}-title ${id}-name`}
      // Only its buttons answer.
      onCancel={(event) => event.preventDefault()}
      onKeyDown={(event) => event.key === 'Escape' && event.preventDefault()}
    >
      {props.avatar}
      <h2 id={`${id}-name`} dir="auto">
        {props.name}
      </h2>
      {props.about}
      <p id={`${id}-title`}>{props.title}</p>
      {props.children}
      <div className="ringing-dialog-answers">
        <AnswerButton label={props.declineLabel} variant="danger" onClick={props.onReject}>
          <PhoneOff size={24} />
        </AnswerButton>
        {props.choice}
        <AnswerButton
          label={props.acceptLabel}
          variant="success"
          isLoading={props.isAnswering}
          onClick={props.onAccept}
        >
          <Phone size={24} />
        </AnswerButton>
      </div>
    </dialog>
  );
}
