import type { Room } from 'livekit-client';
import { logger } from '../../core/log';
import { watchDevices } from '../../core/sound';

/**
 * For a chosen microphone that goes away the client takes the system's own choice, and stays with that. Here the
 * room goes back as soon as the chosen one is there again, until the answer is called.
 */
export function goBackToMicrophone(room: Room): () => void {
  const chosen = room.options.audioCaptureDefaults?.deviceId;
  // Who may use no other one is muted meanwhile.
  if (typeof chosen !== 'string' || chosen === '' || chosen === 'default') return () => {};
  let isThere = true;
  return watchDevices((devices) => {
    const wasThere = isThere;
    isThere = devices.some(({ kind, deviceId }) => kind === 'audioinput' && deviceId === chosen);
    if (!isThere || wasThere) return;
    room.switchActiveDevice('audioinput', chosen, false).catch((error) => {
      logger.livekit.warn('🎤 [Room] the chosen microphone is back, but does not open', error);
    });
  });
}
