import { withinTime } from '../../core/helpers';
import { onSleep } from '../../core/onSleep';
import { openMicrophone } from '../../core/sound';
import { OwnDevices } from './ownDevices';
import { tellDeviceTrouble } from './tellDeviceTrouble';

/** Somebody overlooks the question whether the microphone may be used, or another program holds it. */
const LONGEST_OPENING_MS = 12_000;

export interface SpokenCallDevices {
  devices: OwnDevices;
  /** The call is over. */
  release(): void;
}

/**
 * For a call that has no button for the microphone: who is muted by a sleep could never speak again, so
 * it is hung up. Answers before anybody is rung, and null to who has no microphone; they are told.
 */
export async function openForSpeaking(hangUp: () => unknown): Promise<SpokenCallDevices | null> {
  const opening = openMicrophone();
  // Only a look whether it works: the room opens it for itself.
  opening.then(
    ({ close }) => close(),
    () => {},
  );
  try {
    await withinTime(opening, LONGEST_OPENING_MS);
  } catch {
    tellDeviceTrouble({ kind: 'microphone', isAnswer: true });
    return null;
  }
  const devices = new OwnDevices(
    { microphone: true, camera: false },
    { onTrouble: tellDeviceTrouble, comesBack: true },
  );
  const removers = [devices.watch(), onSleep(hangUp)];
  return {
    devices,
    release() {
      for (const remove of removers) remove();
    },
  };
}
