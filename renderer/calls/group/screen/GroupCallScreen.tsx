import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation } from 'react-router';
import { useConversation } from '../../../core/sound';
import { Button, Spinner } from '../../../core/ui';
import { GroupsStore } from '../../../people';
import { GroupCallSource } from '../GroupCallSource';
import { GroupCallRoom } from './GroupCallRoom';
import { useGroupCallSession } from './useGroupCallSession';
import './GroupCallScreen.css';

export interface GroupCallRouteState {
  groupId?: string;
  groupName?: string;
  callSessionId?: string;
  translationEnabled?: boolean;
  voiceFingerprintId?: string;
  initialMicEnabled?: boolean;
  initialCameraEnabled?: boolean;
  inputDeviceId?: string;
  outputDeviceId?: string;
}

/** The call of a group, joined by whoever opens it. */
export function GroupCallScreen() {
  const route: GroupCallRouteState = useLocation().state ?? {};
  const { groupId = '', callSessionId, translationEnabled = false, voiceFingerprintId } = route;
  const { t } = useTranslation();
  const ownName = GroupsStore(({ groups }) => groups.find(({ id }) => id === groupId)?.name);
  const groupName = ownName || route.groupName || t('common.unknownGroup');
  const [source] = useState(() =>
    GroupCallSource({
      groupId,
      groupName,
      callSessionId,
      translationEnabled,
      voiceFingerprintId,
    }),
  );
  const { session, problem, isOver, leave, fail, close } = useGroupCallSession(source, route);
  useConversation('call', problem === null && !isOver, leave);

  if (problem !== null) return <GroupCallErrorView error={problem} onGoBack={close} />;
  // The room is left with its screen, at once; the service may take a moment.
  if (isOver) return <main className="group-call-message stage">{t('call.callEnded')}</main>;
  if (!session) return <GroupCallConnectingView groupName={groupName} />;
  return (
    <GroupCallRoom
      session={session}
      groupName={groupName}
      route={route}
      connecting={<GroupCallConnectingView groupName={groupName} />}
      onLeave={leave}
      onFailed={fail}
    />
  );
}

function GroupCallConnectingView({ groupName }: { groupName: string }) {
  const { t } = useTranslation();
  return (
    <main className="group-call-message stage">
      <Spinner size={48} label="" />
      <p role="status">{t('groups.call.connectingTo', { groupName })}</p>
    </main>
  );
}

function GroupCallErrorView({ error, onGoBack }: { error: string; onGoBack(): void }) {
  const { t } = useTranslation();
  return (
    <main className="group-call-message stage">
      <span className="group-call-mark" aria-hidden>
        !
      </span>
      <h1>{t('groups.call.errorConnecting')}</h1>
      <p role="alert">{error}</p>
      <Button variant="outline" onClick={onGoBack}>
        {t('groups.call.goBack')}
      </Button>
    </main>
  );
}
