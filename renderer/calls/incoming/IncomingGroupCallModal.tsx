import { Users } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { StrangerHandle } from '../../people';
import { CallAvatar, RingingSwitch } from '../widgets';
import { RingingDialog } from './RingingDialog';

export interface IncomingGroupCallModalProps {
  isOpen: boolean;
  isAnswering?: boolean;
  groupName: string;
  groupAvatarUrl?: string | null;
  /** Who has started the call, or come into it. */
  callerUsername: string;
  callerHandle?: string;
  onAccept(choice: { camera: boolean }): void;
  onReject(): void;
}

export function IncomingGroupCallModal(props: IncomingGroupCallModalProps) {
  const { isOpen, groupName, groupAvatarUrl, callerUsername, onAccept, onReject } = props;
  const { t } = useTranslation();
  const [camera, setCamera] = useState(true);
  if (!isOpen) return null;
  return (
    <RingingDialog
      title={t('groups.incomingCall.incomingGroupCall')}
      name={groupName}
      avatar={
        <CallAvatar
          avatarUrl={groupAvatarUrl}
          username={groupName}
          icon={<Users size={56} />}
          isRinging
        />
      }
      choice={<RingingSwitch device="camera" isOn={camera} onToggle={() => setCamera(!camera)} />}
      isAnswering={props.isAnswering}
      declineLabel={t('groups.incomingCall.decline')}
      acceptLabel={t('groups.incomingCall.join')}
      onAccept={() => onAccept({ camera })}
      onReject={onReject}
    >
      <p>
        {t('groups.incomingCall.startedBy', { username: callerUsername })}
        <StrangerHandle handle={props.callerHandle} />
      </p>
    </RingingDialog>
  );
}
