import i18next from 'i18next';
import { useEffect, useEffectEvent, useState } from 'react';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import {
  type MediaKey,
  type MediaKind,
  onAnotherCallBegins,
  sendClientReport,
  useMeetingRoom,
  useMicrophoneWatch,
} from '../../session';
import type { RoomViewProps } from './roomViewProps';

const FAILURES: Record<MediaKind, MediaKey> = {
  microphone: 'meetings.room.micFailed',
  camera: 'meetings.room.cameraFailed',
};

/** The person's place in the room: joined, with a microphone and a camera to switch. */
export function useRoomJoin(
  props: RoomViewProps,
  wishes: { listenLanguage: string; translationActive: boolean },
) {
  const { session, meetingId, initialMicEnabled = true, initialCameraEnabled = true } = props;
  const [isOn, setIsOn] = useState<Record<MediaKind, boolean>>({
    microphone: initialMicEnabled,
    camera: initialCameraEnabled,
  });
  const [mediaFailure, setMediaFailure] = useState<MediaKey | null>(null);
  const show = (kind: MediaKind, on: boolean) => setIsOn((before) => ({ ...before, [kind]: on }));

  const join = useMeetingRoom(session, {
    ...wishes,
    ...isOn,
    meetingId,
    onMediaOff: (kind) => show(kind, false),
    onConnectionFailed: (error) => props.onConnectionFailed?.(error),
    onReconnected: () => props.onReconnected?.(),
  });
  const { room, busyMedia } = join;
  useMicrophoneWatch(room?.localParticipant ?? null, {
    onMicEnabledChange: (on) => show('microphone', on),
    onMicUnavailable(failure) {
      sendClientReport(meetingId, 'microphone', failure);
      showErrorNotice(i18next.t('meetings.room.micUnavailable'));
    },
    isBusy: () => busyMedia.has(FAILURES.microphone),
  });

  const switchMedia = async (kind: MediaKind) => {
    const failure = FAILURES[kind];
    if (!room || busyMedia.has(failure)) return;
    const { localParticipant: me } = room;
    const on = !(kind === 'microphone' ? me.isMicrophoneEnabled : me.isCameraEnabled);
    busyMedia.add(failure);
    show(kind, on);
    setMediaFailure(null);
    try {
      await (kind === 'microphone' ? me.setMicrophoneEnabled(on) : me.setCameraEnabled(on));
    } catch (error) {
      logger.livekit.warn(`[Sala] No cambia (${kind}):`, error);
      show(kind, !on);
      setMediaFailure(failure);
    } finally {
      busyMedia.delete(failure);
    }
  };

  const silence = useEffectEvent(async () => {
    show('microphone', false);
    try {
      // Also one that is only just opening.
      await room?.localParticipant.setMicrophoneEnabled(false);
    } catch (error) {
      logger.livekit.warn('[Sala] El micrófono no calla para la otra llamada:', error);
    }
  });
  useEffect(() => onAnotherCallBegins(() => void silence()), []);

  return {
    ...join,
    isOn,
    switchMedia,
    mediaFailure,
    dismissMediaFailure: () => setMediaFailure(null),
  };
}
