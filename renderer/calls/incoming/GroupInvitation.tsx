import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { endCallsHere } from '../../core/callsHere';
import { showErrorNotice } from '../../core/notices';
import { GroupsStore } from '../../people';
import { groupCallService } from '../api';
import { GROUP_RINGING_MS, NO_GROUP_CALL } from '../group/groupCallState';
import { groupCallStore } from '../group/groupCallStore';
import { leaveOrForget, openGroupCallWindow } from '../group/openGroupCallWindow';
import { IncomingGroupCallModal } from './IncomingGroupCallModal';
import { ringtoneService } from './ringtoneService';

/** The call of a group that waits for this person's answer. */
export function GroupInvitation() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pathname } = useLocation();
  const invitation = groupCallStore((state) => state.incomingGroupCall);
  const group = GroupsStore(({ groups }) => groups.find(({ id }) => id === invitation?.groupId));

  // The end of the call may go unheard, and its caller may wait for hours.
  useEffect(() => {
    if (!invitation) return;
    const { clearIncomingGroupCall } = groupCallStore.getState();
    const timer = setTimeout(clearIncomingGroupCall, GROUP_RINGING_MS);
    return () => clearTimeout(timer);
  }, [invitation]);

  const accept = async () => {
    if (!invitation) return;
    const { groupId, groupName, callSessionId } = invitation;
    ringtoneService.stop();
    groupCallStore.getState().clearIncomingGroupCall();
    // Its end may have gone unheard.
    if (await groupCallService.isOver(callSessionId)) {
      showErrorNotice(t('groups.incomingCall.noActiveCall'));
      return;
    }
    endCallsHere();
    const wishes = {
      groupId,
      groupName,
      translationEnabled: false,
      initialMicEnabled: true,
      initialCameraEnabled: true,
    };
    const call = { ...wishes, callSessionId, callDirection: 'incoming' as const };
    const window = await openGroupCallWindow(call);
    if (window === 'busy') return;
    // Who still waits for another group stops waiting.
    const { groupId: waitingFor, incomingGroupCall } = groupCallStore.getState();
    if (waitingFor) void leaveOrForget(waitingFor);
    groupCallStore.setState({
      ...NO_GROUP_CALL,
      // Another group may have called while the window opened.
      incomingGroupCall,
      groupId,
      callState: 'joining',
      callSessionId,
    });
    if (window === 'failed') navigate('/group-call', { state: wishes });
    else if (pathname === '/waiting-group-call') navigate('/');
  };
  const reject = () => {
    ringtoneService.stop();
    groupCallStore.getState().clearIncomingGroupCall();
  };

  return (
    <IncomingGroupCallModal
      isOpen={invitation !== null}
      groupName={invitation?.groupName || t('common.unknownGroup')}
      groupAvatarUrl={group?.avatar_url}
      callerUsername={invitation?.callerUsername || t('common.unknownUser')}
      onAccept={accept}
      onReject={reject}
    />
  );
}
