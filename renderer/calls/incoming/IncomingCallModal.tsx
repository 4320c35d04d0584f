import { Languages, Phone } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { formatPhoneNumber } from '../../core/phoneNumbers';
import { Badge } from '../../core/ui';
import type { PhoneLine } from '../api';
import { CallAvatar } from '../widgets';
import { RingingDialog } from './RingingDialog';

export interface IncomingCallModalProps {
  isOpen: boolean;
  /** It was accepted, and its window is not there yet. */
  isAnswering?: boolean;
  callerUsername: string;
  /** Of somebody who is no contact. */
  callerHandle?: string;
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

export function IncomingCallModal(props: IncomingCallModalProps) {
  const { isOpen, isAnswering, callerUsername, translationEnabled, phoneLine } = props;
  const { t } = useTranslation();
  if (!isOpen) return null;
  const name = phoneLine
    ? formatPhoneNumber(phoneLine.callerPhone) || t('incomingCall.hiddenNumber')
    : callerUsername;
  const [from, to] = phoneLine
    ? [phoneLine.callerLanguage, phoneLine.myLanguage]
    : [props.callerLanguage, props.calleeLanguage];
  return (
    <RingingDialog
      title={t(isAnswering ? 'incomingCall.connecting' : 'incomingCall.title')}
      isAnswering={isAnswering}
      name={name}
      avatar={
        <CallAvatar
          avatarUrl={phoneLine ? null : props.callerAvatarUrl}
          username={name}
          icon={phoneLine && <Phone size={56} />}
          isRinging={!isAnswering}
        />
      }
      about={
        phoneLine?.lineNumber ? (
          <p>
            {t('incomingCall.toYourNumber', { number: formatPhoneNumber(phoneLine.lineNumber) })}
          </p>
        ) : (
          props.callerHandle && <p dir="ltr">{props.callerHandle}</p>
        )
      }
      declineLabel={t('incomingCall.decline')}
      acceptLabel={t('incomingCall.accept')}
      onAccept={props.onAccept}
      onReject={props.onReject}
    >
      {(translationEnabled || phoneLine) && (
        <Badge variant="translation">
          <Languages size={12} />
          {t('incomingCall.withTranslation')}
          {from && to && ` · ${from.toUpperCase()} → ${to.toUpperCase()}`}
        </Badge>
      )}
    </RingingDialog>
  );
}
