import { tellDeviceTrouble, useOwnDevices } from '../../../rooms';
import { groupCallStore } from '../groupCallStore';

export type MediaChoice = ReturnType<typeof useMediaChoice>;

/** With or without voice and picture: only a choice as long as the call has no screen. */
export function useMediaChoice(microphone = true, camera = true) {
  const { devices, isOn } = useOwnDevices({ microphone, camera }, tellDeviceTrouble);
  return {
    isOn,
    press: devices.press,
    /** What the next screen begins with. */
    handOn() {
      const { setMicrophoneEnabled, setCameraEnabled } = groupCallStore.getState();
      setMicrophoneEnabled(isOn.microphone);
      setCameraEnabled(isOn.camera);
      return { initialMicEnabled: isOn.microphone, initialCameraEnabled: isOn.camera };
    },
  };
}
