import { useEffect, useState } from 'react';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { useLastingEffect } from '../../../core/ui';
import {
  disconnectOutcome,
  hasTranslatorBot,
  isServiceParticipant,
  useLiveKitRoom,
} from '../../../rooms';
import { type CallData, type CallPhase, callStore, tellCallGoesOnElsewhere } from '../callStore';
import { useTranslationBotWait } from '../translator';
import { useCallEnd } from '../useCallEnd';
import { useSpeakingEmitter } from '../useSpeakingEmitter';
import { useVoiceInRoom } from '../useVoiceInRoom';
import {
  COMES_BACK_WITHIN_MS,
  REASON_COMES_WITHIN_MS,
  useWhenLeftAlone,
} from '../useWhenLeftAlone';

interface AudioCallOptions {
  initialMicEnabled?: boolean;
  inputDeviceId?: string;
  isTranslated: boolean;
}

/** An audio call from ringing to its end: joins the room once both sides want it, and leaves it. */
export function useAudioCall(call: CallData, options: AudioCallOptions) {
  const { callSessionId, callState, liveKitToken, liveKitRoomUrl, connectionQuality } = call;
  const { initialMicEnabled = true, inputDeviceId, isTranslated } = options;
  const [isHangingUp, setIsHangingUp] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const [isRoomLost, setIsRoomLost] = useState(false);
  const [connectedTime, setConnectedTime] = useState<number | null>(null);
  const otherVoice = useVoiceInRoom();

  const media = useLiveKitRoom({
    initialMedia: { microphone: initialMicEnabled, camera: false },
    inputDeviceId,
    onConnectionQualityChanged: callStore.getState().setConnectionQuality,
    onLocalSpeakingChanged: useSpeakingEmitter(callSessionId),
    onOtherSpeakingChanged: otherVoice.note,
    onDisconnected(reason) {
      logger.call.warn('[CallScreen] La sala se ha cerrado:', reason);
      if (disconnectOutcome(reason) === 'replaced') {
        // The same person has joined from another device.
        tellCallGoesOnElsewhere(callSessionId ?? '');
        callEnd.end();
      } else {
        setIsRoomLost(true);
      }
    },
  });
  const translator = useTranslationBotWait(callSessionId, () =>
    hasTranslatorBot(media.remoteParticipants.map(({ identity }) => identity)),
  );
  const callEnd = useCallEnd(callSessionId, media.disconnect);

  const isAnswered = callState === 'connected';
  const join = async () => {
    if (isTranslated) void translator.startWaitingForTranslationBot();
    if (!liveKitToken) logger.call.error('❌ NO HAY TOKENS:', { callSessionId });
    if (liveKitToken && (await media.connect(liveKitRoomUrl ?? '', liveKitToken))) return;
    if (callStore.getState().callState !== 'connected') return;
    setHasFailed(true);
    translator.clearTranslationTimers();
    // Or the other person would wait for somebody who can't come.
    await callStore.getState().endCall();
  };
  useLastingEffect(() => {
    if (isAnswered) void join();
    return undefined;
  }, isAnswered);

  const isOtherThere = media.remoteParticipants.some(
    ({ identity }) => !isServiceParticipant(identity),
  );
  if (isOtherThere && connectedTime === null) setConnectedTime(performance.now());

  // Without a connection of one's own nobody seems to be there.
  const isAlone = connectedTime !== null && !isOtherThere && connectionQuality !== 'reconnecting';
  const isLeft = (isAlone || isRoomLost) && !callEnd.isOver;
  useWhenLeftAlone(isLeft, isRoomLost ? REASON_COMES_WITHIN_MS : COMES_BACK_WITHIN_MS, () => {
    logger.call.warn('El aviso no llegó: la llamada se cierra por nuestra cuenta');
    void callStore.getState().endCall();
    callEnd.end();
  });

  useEffect(() => {
    if (media.error) showErrorNotice(media.error);
  }, [media.error]);
  useEffect(() => {
    callStore.getState().setMicrophoneEnabled(media.isMicrophoneEnabled);
  }, [media.isMicrophoneEnabled]);
  // Whoever leaves the screen in the main window can't hang up any more.
  useLastingEffect(() => () => void callStore.getState().endCall('user_ended'));

  const viewState = (): CallPhase => {
    if (hasFailed) return 'error';
    if (callEnd.isOver) return 'ended';
    if (isHangingUp) return 'ending';
    if (callState === 'ringing') return 'ringing';
    return connectedTime === null ? 'connecting' : 'connected';
  };

  return {
    media,
    translator,
    connectedTime,
    viewState: viewState(),
    isOtherVoiceInRoom: otherVoice.isThere,
    isOtherReconnecting: isLeft && !isRoomLost,
    async hangUp() {
      setIsHangingUp(true);
      translator.clearTranslationTimers();
      void media.disconnect();
      await callStore.getState().endCall('user_ended');
    },
  };
}
