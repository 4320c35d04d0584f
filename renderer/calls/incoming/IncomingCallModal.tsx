import { Languages, Phone, PhoneOff } from 'lucide-react';
import { useId, useLayoutEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { formatPhoneNumber } from '../../core/phoneNumbers';
import { Badge } from '../../core/ui';
import type { PhoneLine } from '../api';
import { AnswerButton, CallAvatar } from '../widgets';
import './IncomingCallModal.css';

export interface IncomingCallModalProps {
  isOpen: boolean;
  callerUsername: string;
  callerAvatarUrl?: string;
  callType: 'audio' | 'video';
  translationEnabled?: boolean;
  callerLanguage?: string | null;
  calleeLanguage?: string | null;
  /** Of a call from an ordinary telephone. */
  phoneLine?: PhoneLine | null;
  onAccept(): void;
  onReject(): void;
}

/** Over everything else for as long as it rings. */
export function IncomingCallModal({ isOpen, ...call }: IncomingCallModalProps) {
  return isOpen && <RingingCard {...call} />;
}

function RingingCard(props: Omit<IncomingCallModalProps, 'isOpen'>) {
  const { callerUsername, callerAvatarUrl, translationEnabled, phoneLine } = props;
  const { t } = useTranslation();
  const card = useRef<HTMLDialogElement>(null);
  const id = useId();
  useLayoutEffect(() => {
    const element = card.current;
    element?.showModal();
    // Whoever was typing must neither accept nor decline with the next key.
    element?.focus();
    return () => element?.close();
  }, []);

  const name = phoneLine
    ? formatPhoneNumber(phoneLine.callerPhone) || t('incomingCall.hiddenNumber')
    : callerUsername;
  const [from, to] = phoneLine
    ? [phoneLine.callerLanguage, phoneLine.myLanguage]
    : [props.callerLanguage, props.calleeLanguage];
  return (
    <dialog
      ref={card}
      className="incoming-call stage"
      tabIndex={-1}
      aria-labelledby={`${id}-title ${id}-name`}
      // Only its buttons answer.
      onCancel={(event) => event.preventDefault()}
      onKeyDown={(event) => event.key === 'Escape' && event.preventDefault()}
    >
      <CallAvatar avatarUrl={phoneLine ? null : callerAvatarUrl} username={name} isRinging />
      <h2 id={`${id}-name`} dir="auto">
        {name}
      </h2>
      {phoneLine?.lineNumber && (
        <p>{t('incomingCall.toYourNumber', { number: formatPhoneNumber(phoneLine.lineNumber) })}</p>
      )}
      <p id={`${id}-title`}>{t('incomingCall.title')}</p>
      {(translationEnabled || phoneLine) && (
        <Badge variant="translation">
          <Languages size={12} />
          {t('incomingCall.withTranslation')}
          {from && to && ` · ${from.toUpperCase()} → ${to.toUpperCase()}`}
        </Badge>
      )}
      <div className="incoming-call-answers">
        <AnswerButton label={t('incomingCall.decline')} variant="danger" onClick={props.onReject}>
          <PhoneOff size={24} />
        </AnswerButton>
        <AnswerButton label={t('incomingCall.accept')} variant="success" onClick={props.onAccept}>
          <Phone size={24} />
        </AnswerButton>
      </div>
    </dialog>
  );
}
