import i18next from 'i18next';
import { useCallback, useEffect, useState } from 'react';
import { showErrorNotice } from '../../../core/notices';
import {
  MEDIA_KEYS,
  type MediaKey,
  type MediaKind,
  onAnotherCallBegins,
  sendClientReport,
  useMeetingRoom,
  useMicrophoneWatch,
} from '../../session';
import type { RoomViewProps } from './roomViewProps';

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
  const show = useCallback((kind: MediaKind, on: boolean) => {
    setIsOn((before) => ({ ...before, [kind]: on }));
  }, []);

  const join = useMeetingRoom(session, {
    ...wishes,
    ...isOn,
    meetingId,
    onMediaOff: (kind) => show(kind, false),
    onMediaStays(kind, on) {
      show(kind, on);
      setMediaFailure(MEDIA_KEYS[kind]);
    },
    onConnectionFailed: (error) => props.onConnectionFailed?.(error),
    onReconnected: () => props.onReconnected?.(),
  });
  const { room, busyMedia } = join;
  const isBusy = () => busyMedia.has(MEDIA_KEYS.microphone);
  useMicrophoneWatch(room?.localParticipant ?? null, {
    onMicEnabledChange(on) {
      if (!isBusy()) show('microphone', on);
    },
    onMicUnavailable(failure) {
      sendClientReport(meetingId, 'microphone', failure);
      showErrorNotice(i18next.t('meetings.room.micUnavailable'));
    },
    isBusy,
  });

  useEffect(() => onAnotherCallBegins(() => show('microphone', false)), [show]);

  return {
    ...join,
    isOn,
    /** The room follows, at once or as soon as it can. */
    switchMedia(kind: MediaKind) {
      setMediaFailure(null);
      setIsOn((before) => ({ ...before, [kind]: !before[kind] }));
    },
    mediaFailure,
    dismissMediaFailure: () => setMediaFailure(null),
  };
}
