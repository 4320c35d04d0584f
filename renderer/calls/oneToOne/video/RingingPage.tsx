import { Mic, MicOff, Video, VideoOff } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { AnswerButton } from '../../../core/ui';
import { CallAvatar } from '../../widgets';
import './RingingPage.css';

interface RingingPageProps {
  title: string;
  username: string;
  /** A group's, in place of the initials. */
  icon?: ReactNode;
  avatarUrl?: string | null;
  /** What is going on; it breathes. */
  status: string;
  badge?: ReactNode;
  /** The buttons before and after those of microphone and camera. */
  before?: ReactNode;
  after?: ReactNode;
  microphoneEnabled: boolean;
  cameraEnabled: boolean;
  onToggleMicrophone(): void;
  onToggleCamera(): void;
  isBusy?: boolean;
}

/** A whole window for a call with pictures that rings, here or at the other side. */
export function RingingPage(props: RingingPageProps) {
  const { microphoneEnabled, cameraEnabled, isBusy } = props;
  const { t } = useTranslation();
  return (
    <main className="ringing-page stage">
      <p>{props.title}</p>
      <CallAvatar
        avatarUrl={props.avatarUrl}
        username={props.username}
        icon={props.icon}
        isRinging
      />
      <h1 dir="auto">{props.username}</h1>
      <p className="ringing-page-status" role="status">
        {props.status}
      </p>
      {props.badge}
      <div className="ringing-page-controls">
        {props.before}
        <AnswerButton
          isSmall
          label={t(microphoneEnabled ? 'call.mute' : 'call.unmute')}
          className={microphoneEnabled ? 'ringing-page-on' : 'ringing-page-off'}
          disabled={isBusy}
          onClick={props.onToggleMicrophone}
        >
          {microphoneEnabled ? <Mic size={24} /> : <MicOff size={24} />}
        </AnswerButton>
        <AnswerButton
          isSmall
          label={t(cameraEnabled ? 'call.videoOff' : 'call.videoOn')}
          className={cameraEnabled ? 'ringing-page-on' : 'ringing-page-off'}
          disabled={isBusy}
          onClick={props.onToggleCamera}
        >
          {cameraEnabled ? <Video size={24} /> : <VideoOff size={24} />}
        </AnswerButton>
        {props.after}
      </div>
    </main>
  );
}
