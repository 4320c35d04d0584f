import type { Room } from 'livekit-client';
import { logger } from '../../core/log';
import { onDeadLines } from '../../core/onDeadLines';
import { listenToRoom } from './mediaRoom';

/**
 * Lets the client come back at once when the computer goes out by another network, until the answer is
 * called. By itself it waits for an answer to its ping, for nearly as long as a server keeps its place.
 */
export function comeBackAtOnce(room: Room): () => void {
  let isOverdue = false;
  const comeBack = () => {
    // It is coming back already, but perhaps by the way that has just gone.
    isOverdue = room.state !== 'connected';
    // Whoever was entering tries again.
    if (room.state === 'connecting') void room.disconnect();
    if (isOverdue) return;
    // Meant for tests, but the only way to the short return, which leaves devices and tracks as they are.
    room.simulateScenario('signal-reconnect').catch((error) => {
      logger.livekit.warn('[Room] No se pudo volver enseguida tras el cambio de red:', error);
    });
  };
  const stopHearing = onDeadLines(comeBack);
  const stopListening = listenToRoom(room, { reconnected: () => isOverdue && comeBack() });
  return () => {
    stopHearing();
    stopListening();
  };
}
