import type { Room } from 'livekit-client';
import { logger } from '../../core/log';
import { listenToRoom } from '../session/mediaRoom';

const GESTURES = ['pointerdown', 'touchend', 'keydown'];

/**
 * A page that nobody has touched yet may not play sound: the person's next press lets the room be
 * heard. Answers how to stop waiting for one.
 */
export function startAudioAtGesture(room: Room): () => void {
  const start = () => {
    stopWaiting();
    room.startAudio().catch((error) => {
      logger.audio.warn('[TrackSubscription] El audio no arrancó tras el gesto:', error);
    });
  };
  const stopWaiting = () => {
    for (const gesture of GESTURES) document.removeEventListener(gesture, start, true);
  };
  const check = () => {
    if (room.canPlaybackAudio) return stopWaiting();
    // Added once, however often the room complains.
    for (const gesture of GESTURES) document.addEventListener(gesture, start, true);
  };
  const stopListening = listenToRoom(room, { audioPlaybackChanged: check });
  check();
  return () => {
    stopListening();
    stopWaiting();
  };
}
