/*
 * Ties one CallRoom to a component: the room reports partial changes, which are merged into React
 * state, and reads the newest options through a ref. Microphone and camera wishes come from the
 * devices' own store instead, so they stand whatever the room's state is.
 */
import { useState } from 'react';
import { useLastingEffect } from '../../core/ui';
import { CallRoom, type CallRoomOptions, type CallRoomState, NO_ROOM } from './callRoom';
import type { DeviceWishes } from './ownDevices';
import { tellDeviceTrouble } from './tellDeviceTrouble';
import { useLatest } from './useLatest';
import { useOwnDevices } from './useOwnDevices';

interface LiveKitRoom extends CallRoomState, Pick<CallRoom, 'connect' | 'disconnect'> {
  /** What the person wants, also before the room is joined. */
  isMicrophoneEnabled: boolean;
  isCameraEnabled: boolean;
  toggleMicrophone(): void;
  toggleCamera(): void;
}

/** The media room of a call between two people. It is left when its screen goes. */
export function useLiveKitRoom(
  options: CallRoomOptions & { initialMedia: DeviceWishes },
): LiveKitRoom {
  const latestOptions = useLatest(options);
  const [state, setState] = useState(NO_ROOM);
  const { devices, isOn } = useOwnDevices(options.initialMedia, tellDeviceTrouble);
  // State keeps one room over all renders, so the options go in as a function. Both methods are
  // taken off the object and must work without `this`.
  const [{ connect, disconnect }] = useState(
    () =>
      new CallRoom(
        devices,
        () => latestOptions.current,
        (changes) => setState((before) => ({ ...before, ...changes })),
      ),
  );
  // Nothing runs at the start; the effect only hands back its cleanup.
  useLastingEffect(() => () => void disconnect());
  return {
    ...state,
    isMicrophoneEnabled: isOn.microphone,
    isCameraEnabled: isOn.camera,
    connect,
    disconnect,
    toggleMicrophone: () => devices.press('microphone'),
    toggleCamera: () => devices.press('camera'),
  };
}
