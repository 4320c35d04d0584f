import { useState } from 'react';
import { groupCallStore } from '../groupCallStore';

export type MediaChoice = ReturnType<typeof useMediaChoice>;

/** With or without voice and picture: only a choice as long as the call has no screen. */
export function useMediaChoice(microphoneAtFirst = true, cameraAtFirst = true) {
  const [microphone, setMicrophone] = useState(microphoneAtFirst);
  const [camera, setCamera] = useState(cameraAtFirst);
  return {
    microphone,
    setMicrophone,
    camera,
    setCamera,
    /** What the next screen begins with. */
    handOn() {
      const { setMicrophoneEnabled, setCameraEnabled } = groupCallStore.getState();
      setMicrophoneEnabled(microphone);
      setCameraEnabled(camera);
      return { initialMicEnabled: microphone, initialCameraEnabled: camera };
    },
  };
}
