import { useTranslation } from 'react-i18next';
import { Spinner } from '../../core/ui';
import type { CallPhase } from '../oneToOne/callStore';
import { callStatusDisplay } from './callStatusDisplay';
import { formatCallDuration } from './formatCallDuration';
import './CallStatus.css';

export interface CallStatusProps {
  callState: CallPhase;
  /** In seconds. */
  duration?: number;
  isConnecting?: boolean;
  waitingForBot?: boolean;
  /** In place of the words for the state. */
  statusText?: string;
}

export function CallStatus(props: CallStatusProps) {
  const { callState, duration = 0, isConnecting = false, waitingForBot = false } = props;
  const { t } = useTranslation();
  const { key, tone, isBusy } = callStatusDisplay[callState];
  const text = () => {
    if (props.statusText) return props.statusText;
    if (waitingForBot) return t('call.waitingTranslation');
    if (isConnecting) return t('call.connecting');
    return key && t(key);
  };
  return (
    <div className="call-status">
      <p className={`call-status-line call-tone-${tone}`} role="status">
        {(isBusy || waitingForBot || isConnecting) && <Spinner size={14} label="" />}
        {text()}
      </p>
      {callState === 'connected' && duration > 0 && (
        <time className="call-status-timer">{formatCallDuration(duration)}</time>
      )}
    </div>
  );
}
