import type { Room } from 'livekit-client';
import { useEffect, useReducer } from 'react';
import { listenToRoom } from '../session';
import { MAX_VISIBLE_TILES } from './VideoGrid';

/** Draws a room anew whenever somebody speaks who may have no tile: the grid then gives them one. */
export function useTilesForSpeakers(room: Room | null, othersCount: number): void {
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const hasHiddenPeople = othersCount >= MAX_VISIBLE_TILES;
  useEffect(() => {
    if (!room || !hasHiddenPeople) return;
    return listenToRoom(room, { activeSpeakersChanged: draw });
  }, [room, hasHiddenPeople]);
}
