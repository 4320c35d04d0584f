import i18next from 'i18next';
import { useRef, useState } from 'react';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { type CameraFacing, flipCamera, type MediaKind, type Room } from '../../../rooms';

const MEDIA_FAILURES = {
  microphone: 'call.microphoneFailed',
  camera: 'call.deviceError',
} as const;

/** Microphone and camera of one's own, as the person wants them: the room follows. */
export function useGroupCallMedia(initialMicEnabled: boolean, initialCameraEnabled: boolean) {
  const [micEnabled, setMicEnabled] = useState(initialMicEnabled);
  const [cameraEnabled, setCameraEnabled] = useState(initialCameraEnabled);
  const facing = useRef<CameraFacing>('user');
  const isTurning = useRef(false);

  const show = (kind: MediaKind, isOn: boolean) =>
    kind === 'microphone' ? setMicEnabled(isOn) : setCameraEnabled(isOn);

  return {
    micEnabled,
    cameraEnabled,
    turnedOff: (kind: MediaKind) => show(kind, false),
    /** It may be taken by another program, or gone. */
    stays(kind: MediaKind, isOn: boolean) {
      show(kind, isOn);
      showErrorNotice(mediaFailureText(kind));
    },

    toggleMicrophone: () => setMicEnabled((isOn) => !isOn),

    toggleCamera() {
      if (!isTurning.current) setCameraEnabled((isOn) => !isOn);
    },

    async switchCamera(room: Room) {
      if (isTurning.current) return;
      isTurning.current = true;
      const turned = await flipCamera({
        sala: room,
        mirandoA: facing.current,
        // One that is only just opening can't turn.
        camaraEncendida: cameraEnabled && room.localParticipant.isCameraEnabled,
        registrar(message, error) {
          if (error) logger.call.error(`❌ [GroupCall] ${message}`, error);
          else logger.call.log(`🔄 [GroupCall] ${message}`);
        },
      });
      if (turned) facing.current = turned;
      isTurning.current = false;
    },
  };
}

export function mediaFailureText(kind: MediaKind): string {
  return i18next.t(MEDIA_FAILURES[kind]);
}
