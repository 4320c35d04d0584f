import i18next from 'i18next';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { wait } from '../../../core/helpers';
import { logger } from '../../../core/log';
import { showErrorNotice, showNotice } from '../../../core/notices';
import { addListeners, type CallEvents, callSocketService } from '../../../core/sockets';
import { useConversation } from '../../../core/sound';
import { useLastingEffect } from '../../../core/ui';
import {
  disconnectOutcome,
  hasTranslatorBot,
  isServiceParticipant,
  useGivingWay,
  useLiveKitRoom,
} from '../../../rooms';
import { callService, endVideoCallWhileLeaving, videoCallService, waitBrieflyFor } from '../../api';
import { type ConnectionQuality, endedText, tellCallGoesOnElsewhere } from '../callStore';
import { CLOSE_AFTER_END_MS, closeOrNavigate } from '../closeOrNavigate';
import { translationBotService, useVideoTranslationBot } from '../translator';
import { useCloseAfterFailure } from '../useCloseAfterFailure';
import { useSpeakingEmitter } from '../useSpeakingEmitter';
import {
  COMES_BACK_WITHIN_MS,
  REASON_COMES_WITHIN_MS,
  useWhenLeftAlone,
} from '../useWhenLeftAlone';
import { useWhenPageGoes } from '../useWhenPageGoes';
import type { VideoCallRouteState } from './routes';

/** A video call from the way into its room to its one end, whoever brings that about. */
export function useVideoCall(call: VideoCallRouteState) {
  const { callSessionId, token, livekitUrl } = call;
  const navigate = useNavigate();
  const hasLeft = useRef(false);
  const [isOver, setIsOver] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [hasFailedToJoin, setHasFailedToJoin] = useState(false);
  const [connectedAt, setConnectedAt] = useState<number | null>(null);
  const [quality, setQuality] = useState<ConnectionQuality>('good');
  const [hasSomebodyLeft, setHasSomebodyLeft] = useState(false);
  const [isRoomLost, setIsRoomLost] = useState(false);
  const [translationEnabled, setTranslationEnabled] = useState(call.translationEnabled);

  const media = useLiveKitRoom({
    initialMedia: {
      microphone: call.initialMicEnabled ?? true,
      camera: call.initialCameraEnabled ?? false,
    },
    inputDeviceId: call.inputDeviceId,
    onConnectionQualityChanged: setQuality,
    onLocalSpeakingChanged: useSpeakingEmitter(callSessionId),
    onDisconnected(reason) {
      if (hasLeft.current) return;
      logger.video.warn('Desconexión inesperada:', reason);
      // The same person has joined from another device, where the call goes on.
      if (disconnectOutcome(reason) === 'replaced') void end({ isElsewhere: true });
      else setIsRoomLost(true);
    },
    onParticipantDisconnected: () => setHasSomebodyLeft(true),
  });
  const translator = useVideoTranslationBot(callSessionId, translationEnabled, () =>
    hasTranslatorBot(media.remoteParticipants.map(({ identity }) => identity)),
  );

  const leave = async ({ isElsewhere = false } = {}) => {
    hasLeft.current = true;
    setIsOver(true);
    translator.clearTranslationTimers();
    void media.disconnect();
    translationBotService.clearCallCache(callSessionId);
    if (isElsewhere) tellCallGoesOnElsewhere(callSessionId);
    else if (callSessionId) await waitBrieflyFor(videoCallService.endVideoCall(callSessionId));
  };
  const end = async (how?: { isElsewhere: boolean }) => {
    if (hasLeft.current) return;
    await leave(how);
    await closeOrNavigate(navigate);
  };

  const join = async () => {
    if (await media.connect(livekitUrl, token)) {
      if (translationEnabled) void translator.startWaitingForTranslationBot();
      return;
    }
    if (hasLeft.current) return;
    setError(i18next.t('call.errors.couldNotStart'));
    await leave();
    setHasFailedToJoin(true);
  };
  useCloseAfterFailure(hasFailedToJoin);
  const canJoin = callSessionId !== '' && token !== '' && livekitUrl !== '';
  const isTalking = canJoin && !isOver;
  useConversation('call', isTalking, end);
  useGivingWay('call', { isTalking });
  useLastingEffect(() => {
    if (canJoin) void join();
    return undefined;
  }, canJoin);
  if (media.isConnected && connectedAt === null) setConnectedAt(performance.now());

  // The other side was promised a translation, too: neither can understand the other.
  const { botError } = translator;
  const giveUp = useEffectEvent((text: string) => {
    if (hasLeft.current) return;
    setError(text);
    void leave();
  });
  useEffect(() => {
    if (botError) giveUp(botError);
  }, [botError]);

  const endByService = useEffectEvent(async (event: CallEvents['video_call_ended']) => {
    if (event.call_session_id !== callSessionId || hasLeft.current) return;
    logger.video.log('La llamada ha terminado:', event.reason, event.ended_by_username);
    const text = endedText(event.reason);
    if (text) showErrorNotice(text);
    await leave();
    // It would take the words that say why along.
    if (text) await wait(CLOSE_AFTER_END_MS);
    await closeOrNavigate(navigate);
  });
  /** It may have ended before this window listened, or while its connection was gone. */
  const catchUp = useEffectEvent(async () => {
    if (!callSessionId) return;
    const answer = await callService.getCallStatus(callSessionId);
    if (!answer.success) return;
    const { status = '', reason } = answer.data;
    const isPast = status === 'ended' || status === 'rejected';
    if (isPast) await endByService({ call_session_id: callSessionId, reason });
  });
  useEffect(() => void catchUp(), []);
  useEffect(
    () =>
      addListeners<CallEvents>(callSocketService, {
        connect: () => void catchUp(),
        video_call_ended: (event) => void endByService(event),
        call_rejected: (event) => void endByService(event),
        call_translation_stopped(event) {
          if (event.call_session_id !== callSessionId) return;
          setTranslationEnabled(false);
          showNotice(i18next.t('call.translationStopped.sinMotivo'));
        },
      }),
    [callSessionId],
  );

  const isAlone = !media.remoteParticipants.some(({ identity }) => !isServiceParticipant(identity));
  // Without a connection of one's own nobody seems to be there.
  const isOtherGone = hasSomebodyLeft && isAlone && quality !== 'reconnecting';
  const isLeft = (isOtherGone || isRoomLost) && !isOver;
  useWhenLeftAlone(isLeft, isRoomLost ? REASON_COMES_WITHIN_MS : COMES_BACK_WITHIN_MS, () => {
    logger.video.warn('No recibimos evento del backend, asumiendo pérdida de conexión');
    void end();
  });

  useEffect(() => {
    if (media.error) showErrorNotice(media.error);
  }, [media.error]);
  const endWithScreen = () => {
    if (!hasLeft.current && callSessionId) endVideoCallWhileLeaving(callSessionId);
  };
  useWhenPageGoes(endWithScreen);
  // Whoever leaves the screen in the main window can't hang up any more.
  useLastingEffect(() => endWithScreen);

  return {
    media,
    translator,
    translationEnabled,
    connectedAt,
    quality,
    isOtherReconnecting: isLeft && !isRoomLost,
    error,
    isOver,
    canJoin,
    hangUp: () => void end(),
    goBack: () => void closeOrNavigate(navigate),
  };
}
