import i18next from 'i18next';
import { useRef, useState } from 'react';
import { logger } from '../../../core/log';
import { type CameraFacing, flipCamera, type MediaKind, type Room } from '../../../rooms';
import { changeDevice } from '../../oneToOne/changeDevice';

const MEDIA_FAILURES = {
  microphone: 'call.microphoneFailed',
  camera: 'call.deviceError',
} as const;

/** Microphone and camera of one's own. They change one after the other: a press in between does nothing. */
export function useGroupCallMedia(initialMicEnabled: boolean, initialCameraEnabled: boolean) {
  const [micEnabled, setMicEnabled] = useState(initialMicEnabled);
  const [cameraEnabled, setCameraEnabled] = useState(initialCameraEnabled);
  const facing = useRef<CameraFacing>('user');
  const isBusy = useRef(false);

  const once = async (change: () => Promise<void>) => {
    if (isBusy.current) return;
    isBusy.current = true;
    try {
      await change();
    } finally {
      isBusy.current = false;
    }
  };

  return {
    micEnabled,
    cameraEnabled,
    turnedOff: (kind: MediaKind) =>
      kind === 'microphone' ? setMicEnabled(false) : setCameraEnabled(false),

    toggleMicrophone: ({ localParticipant }: Room) =>
      once(() =>
        changeDevice(async () => {
          const isOn = !localParticipant.isMicrophoneEnabled;
          await localParticipant.setMicrophoneEnabled(isOn);
          setMicEnabled(isOn);
        }, MEDIA_FAILURES.microphone),
      ),

    toggleCamera: ({ localParticipant }: Room) =>
      once(() =>
        changeDevice(async () => {
          const isOn = !localParticipant.isCameraEnabled;
          await localParticipant.setCameraEnabled(isOn);
          setCameraEnabled(isOn);
        }, MEDIA_FAILURES.camera),
      ),

    switchCamera: (room: Room) =>
      once(async () => {
        const turned = await flipCamera({
          sala: room,
          mirandoA: facing.current,
          camaraEncendida: cameraEnabled,
          registrar(message, error) {
            if (error) logger.call.error(`❌ [GroupCall] ${message}`, error);
            else logger.call.log(`🔄 [GroupCall] ${message}`);
          },
        });
        if (turned) facing.current = turned;
      }),
  };
}

export function mediaFailureText(kind: MediaKind): string {
  return i18next.t(MEDIA_FAILURES[kind]);
}
