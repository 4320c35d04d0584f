import type { Room } from 'livekit-client';
import { logger } from '../../core/log';
import { onSoundRenewed, watchDevices } from '../../core/sound';

const SYSTEMS_CHOICE = 'default';

/**
 * While a chosen microphone is gone the system's own choice stands in. The client changes to that only for who
 * isn't muted, and never back. Ends once the answer is called.
 */
export function keepToMicrophone(room: Room): () => void {
  const chosen = room.options.audioCaptureDefaults?.deviceId;
  // Who may use no other one is muted meanwhile.
  if (typeof chosen !== 'string' || chosen === SYSTEMS_CHOICE) return () => {};
  let isThere = true;
  const use = (deviceId: string) => room.switchActiveDevice('audioinput', deviceId);
  /** It was gone, perhaps so shortly that no list shows it. */
  let hasEnded = false;
  const stopListening = onSoundRenewed(() => {
    hasEnded = true;
  });
  const stopLooking = watchDevices((devices) => {
    const wasThere = isThere;
    isThere = devices.some(({ kind, deviceId }) => kind === 'audioinput' && deviceId === chosen);
    const isBack = isThere && (!wasThere || hasEnded);
    const isMissed = !isThere && wasThere && !room.localParticipant.isMicrophoneEnabled;
    hasEnded = false;
    if (!isBack && !isMissed) return;
    use(isThere ? chosen : SYSTEMS_CHOICE)
      // It may be gone again, or in other hands.
      .catch(() => use(SYSTEMS_CHOICE))
      .catch((error) => logger.livekit.warn('🎤 [Room] no other microphone opens', error));
  });
  return () => {
    stopLooking();
    stopListening();
  };
}
