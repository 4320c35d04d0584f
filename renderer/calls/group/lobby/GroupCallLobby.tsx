import { PhoneOff, Users } from 'lucide-react';
import type { ReactNode } from 'react';
import { AnswerButton } from '../../../core/ui';
import { GroupsStore } from '../../../people';
import { RingingPage } from '../../oneToOne/video/RingingPage';
import type { MediaChoice } from './useMediaChoice';

export interface GroupCallLobbyProps {
  title: string;
  groupId: string;
  groupName: string;
  /** What is being waited for. */
  status: string;
  media: MediaChoice;
  isBusy?: boolean;
  hangUpLabel: string;
  onHangUp(): void;
  /** The button that accepts. */
  children?: ReactNode;
}

/** Before a group's call has its own window: whom it is with, and with what one goes in. */
export function GroupCallLobby(props: GroupCallLobbyProps) {
  const { groupId, media, isBusy } = props;
  const avatarUrl = GroupsStore(
    ({ groups }) => groups.find(({ id }) => id === groupId)?.avatar_url,
  );
  const hangUp = (
    <AnswerButton
      label={props.hangUpLabel}
      variant="danger"
      disabled={isBusy}
      onClick={props.onHangUp}
    >
      <PhoneOff size={24} />
    </AnswerButton>
  );
  return (
    <RingingPage
      title={props.title}
      username={props.groupName}
      icon={<Users size={56} />}
      avatarUrl={avatarUrl}
      status={props.status}
      microphoneEnabled={media.isOn.microphone}
      cameraEnabled={media.isOn.camera}
      onToggleMicrophone={() => media.press('microphone')}
      onToggleCamera={() => media.press('camera')}
      isBusy={isBusy}
      before={props.children && hangUp}
      after={props.children ?? hangUp}
    />
  );
}
