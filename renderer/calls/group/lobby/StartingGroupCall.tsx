import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useLocation, useNavigate } from 'react-router';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { useConversation } from '../../../core/sound';
import { useIsShown, useLastingEffect } from '../../../core/ui';
import { useLatest, VoiceFingerprintSelection, VoiceFingerprintStore } from '../../../rooms';
import { groupNameOf } from '../groupCallState';
import { groupCallStore } from '../groupCallStore';
import { leaveOrForget } from '../openGroupCallWindow';
import { GroupCallLobby } from './GroupCallLobby';
import { useMediaChoice } from './useMediaChoice';
import type { WaitingRouteState } from './WaitingForGroupCall';

/** Lets the person choose a voice fingerprint before a group is called. */
export function StartingGroupCall() {
  const route: WaitingRouteState = useLocation().state ?? {};
  const { groupId = '', translationEnabled = false } = route;
  const { t } = useTranslation();
  const navigate = useNavigate();
  const media = useMediaChoice();
  /** The person goes on choosing while the call is joined. */
  const latestMedia = useLatest(media);
  const [isChoosing, setIsChoosing] = useState(
    () =>
      Boolean(groupId) &&
      !route.voiceFingerprintId &&
      VoiceFingerprintStore.getState().fingerprints.length > 0,
  );
  const groupName = groupNameOf(groupId, route.groupName);
  const isGoingOn = useRef(false);
  const isShown = useIsShown();

  const join = async (voiceFingerprintId: string | undefined) => {
    setIsChoosing(false);
    const { joinGroupCall } = groupCallStore.getState();
    const isJoined = await joinGroupCall(groupId, translationEnabled, voiceFingerprintId);
    if (!isShown()) return;
    if (!isJoined) {
      const { joinProblem } = groupCallStore.getState();
      showErrorNotice(joinProblem ?? t('call.errors.couldNotStart'));
      navigate('/');
      return;
    }
    isGoingOn.current = true;
    const { callSessionId } = groupCallStore.getState();
    const { inputDeviceId, outputDeviceId } = route;
    const call = { groupId, groupName, callSessionId, translationEnabled, voiceFingerprintId };
    const state = { ...call, ...latestMedia.current.handOn(), inputDeviceId, outputDeviceId };
    navigate('/waiting-group-call', { replace: true, state });
  };

  const start = () => {
    if (!groupId) {
      logger.call.error('[StartingGroupCall] Falta el grupo');
      navigate('/');
    } else if (!isChoosing) {
      const { fingerprints } = VoiceFingerprintStore.getState();
      void join(fingerprints.find(({ id }) => id === route.voiceFingerprintId)?.id);
    }
  };
  useLastingEffect(() => {
    start();
    return () => {
      if (!isGoingOn.current) void leaveOrForget(groupId);
    };
  }, groupId);

  const callState = groupCallStore((state) => state.callState);
  const goBack = useEffectEvent(() => navigate('/'));
  useConversation('call', groupId !== '', () => navigate('/'));
  useEffect(() => {
    if (callState === 'ended') goBack();
  }, [callState]);

  if (!groupId) return null;
  return (
    <>
      <GroupCallLobby
        title={t('groups.call.groupCall')}
        groupId={groupId}
        groupName={groupName}
        status={t('groups.call.calling')}
        media={media}
        hangUpLabel={t('call.hangUp')}
        // The call is left with the screen.
        onHangUp={() => navigate('/')}
      />
      {isChoosing && (
        <VoiceFingerprintSelection
          onSelect={(fingerprint) => void join(fingerprint?.id)}
          onClose={() => navigate('/')}
        />
      )}
    </>
  );
}
