import type { ReactNode } from 'react';
import { classNames } from '../../../core/ui';
import { CallAvatar, RingingSwitch } from '../../widgets';
import './RingingPage.css';

interface RingingPageProps {
  title: string;
  username: string;
  /** Of somebody who is no contact. */
  handle?: string;
  /** A group's, in place of the initials. */
  icon?: ReactNode;
  avatarUrl?: string | null;
  /** What is going on; it breathes until that is over. */
  status: string;
  isOver?: boolean;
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
  const { isBusy, isOver = false } = props;
  return (
    <main className="ringing-page stage">
      <p>{props.title}</p>
      <CallAvatar
        avatarUrl={props.avatarUrl}
        username={props.username}
        icon={props.icon}
        isRinging={!isOver}
      />
      <h1 dir="auto">{props.username}</h1>
      {props.handle && <p dir="ltr">{props.handle}</p>}
      <p className={classNames(!isOver && 'ringing-page-status')} role="status">
        {props.status}
      </p>
      {props.badge}
      <div className="ringing-page-controls">
        {props.before}
        <RingingSwitch
          device="microphone"
          isOn={props.microphoneEnabled}
          disabled={isBusy}
          onToggle={props.onToggleMicrophone}
        />
        <RingingSwitch
          device="camera"
          isOn={props.cameraEnabled}
          disabled={isBusy}
          onToggle={props.onToggleCamera}
        />
        {props.after}
      </div>
    </main>
  );
}
