import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { desktopApi } from '../../../core/desktop';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { currentAccountId } from '../../../core/session';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../../core/sockets';
import { useConversation } from '../../../core/sound';
import { useIsShown, useLastingEffect } from '../../../core/ui';
import { groupCallService } from '../../api';
import { groupNameOf, participantId } from '../groupCallState';
import { groupCallStore } from '../groupCallStore';
import { forgetGroupCall, leaveOrForget, openGroupCallWindow } from '../openGroupCallWindow';
import { useGroupCallEnded } from '../useGroupCallEnded';
import { GroupCallLobby } from './GroupCallLobby';
import { useMediaChoice } from './useMediaChoice';

export interface WaitingRouteState {
  groupId?: string;
  groupName?: string;
  /** Of a call that this window has joined already. */
  callSessionId?: string;
  translationEnabled?: boolean;
  voiceFingerprintId?: string;
  initialMicEnabled?: boolean;
  initialCameraEnabled?: boolean;
  inputDeviceId?: string | null;
  outputDeviceId?: string | null;
}

/** Whoever calls a group waits here until somebody else is in the call. */
export function WaitingForGroupCall() {
  const route: WaitingRouteState = useLocation().state ?? {};
  const { groupId = '', translationEnabled = false } = route;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const media = useMediaChoice(route.initialMicEnabled, route.initialCameraEnabled);
  const [callSessionId, setCallSessionId] = useState(route.callSessionId);
  const callState = groupCallStore((state) => state.callState);
  const isGoingToCall = useRef(false);
  const isShown = useIsShown();
  const groupName = groupNameOf(groupId, route.groupName);

  const start = async () => {
    if (!groupId) {
      logger.call.error('[WaitingForGroupCall] Falta el grupo');
      navigate('/');
      return;
    }
    if (callSessionId) return;
    const isJoined = await groupCallStore.getState().joinGroupCall(groupId, translationEnabled);
    if (!isShown()) return;
    if (isJoined) {
      setCallSessionId(groupCallStore.getState().callSessionId ?? undefined);
    } else if (!isGoingToCall.current) {
      const { joinProblem } = groupCallStore.getState();
      showErrorNotice(joinProblem ?? t('call.errors.couldNotStart'));
      navigate('/');
    }
  };
  useLastingEffect(() => {
    void start();
    return () => {
      if (!isGoingToCall.current) void leaveOrForget(groupId);
    };
  }, groupId);

  const goToCall = useEffectEvent(async () => {
    if (isGoingToCall.current) return;
    isGoingToCall.current = true;
    const call = {
      groupId,
      groupName,
      callSessionId: callSessionId ?? groupCallStore.getState().callSessionId ?? '',
      translationEnabled,
      voiceFingerprintId: route.voiceFingerprintId,
      ...media.handOn(),
      inputDeviceId: route.inputDeviceId ?? undefined,
      outputDeviceId: route.outputDeviceId ?? undefined,
    };
    const window = await openGroupCallWindow({ ...call, callDirection: 'outgoing' });
    // The person may have hung up while the window was opening.
    if (window === 'opened' && !isGoingToCall.current) void desktopApi.callWindow.close();
    if (window === 'busy') await leaveOrForget(groupId);
    if (!isShown()) return;
    if (window === 'failed') navigate('/group-call', { replace: true, state: call });
    else navigate('/');
  });
  useEffect(() => {
    if (callState === 'connected') void goToCall();
  }, [callState]);
  /** Nobody tells again who came, or that the call ended, while the connection was gone. */
  const catchUp = useEffectEvent(async () => {
    if (!callSessionId) return;
    const isOver = await groupCallService.isOver(callSessionId);
    const people = isOver ? [] : await groupCallService.getActiveParticipants(callSessionId);
    if (!isShown() || isGoingToCall.current) return;
    const others = people.map(participantId).filter((id) => id && id !== currentAccountId());
    if (isOver) navigate('/');
    else if (others.length > 0) void goToCall();
  });
  // Somebody may come while the answer to the own join is still on its way.
  useEffect(
    () =>
      addListeners<MessagingEvents>(messagingSocketService, {
        connect: () => void catchUp(),
        group_call_participant_joined({ group_id, user_id, odoo_id }) {
          const isOther = String(user_id || odoo_id) !== currentAccountId();
          if (group_id === groupId && isOther) void goToCall();
        },
      }),
    [groupId],
  );
  useGroupCallEnded(callSessionId, groupId, () => navigate('/'));

  const hangUp = () => {
    isGoingToCall.current = false;
    forgetGroupCall(groupId);
    // The answer changes nothing here; a refusal is in the log.
    if (callSessionId) void groupCallService.leaveGroupCall({ callSessionId });
    navigate('/');
  };
  useConversation('call', true, hangUp);

  return (
    <GroupCallLobby
      title={t('groups.call.groupCall')}
      groupId={groupId}
      groupName={groupName}
      status={t('groups.call.waiting')}
      media={media}
      hangUpLabel={t('call.hangUp')}
      onHangUp={hangUp}
    />
  );
}
