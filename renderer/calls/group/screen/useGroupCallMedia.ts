import { useRef } from 'react';
import { logger } from '../../../core/log';
import {
  type CameraFacing,
  flipCamera,
  type Room,
  tellDeviceTrouble,
  useOwnDevices,
} from '../../../rooms';

/** Microphone and camera of one's own, as the person wants them: the room follows. */
export function useGroupCallMedia(microphone: boolean, camera: boolean) {
  const { devices, isOn } = useOwnDevices({ microphone, camera }, tellDeviceTrouble);
  const facing = useRef<CameraFacing>('user');
  const isTurning = useRef(false);

  return {
    devices,
    isOn,
    async switchCamera(room: Room) {
      if (isTurning.current) return;
      isTurning.current = true;
      const turned = await flipCamera({
        sala: room,
        mirandoA: facing.current,
        // One that is only just opening can't turn.
        camaraEncendida: isOn.camera && room.localParticipant.isCameraEnabled,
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
