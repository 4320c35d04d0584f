import { useEffect, useReducer } from 'react';
import { useSpeakerCaptions } from '../../captions';
import { listenToRoom } from '../../session';
import { MAX_VISIBLE_TILES, VideoGrid } from '../VideoGrid';
import { useTranscript } from './RoomTranscript';
import type { RoomState } from './useRoomState';

/** Everybody in the room, each with what he or she has just said. */
export function RoomPictures({ state }: { state: RoomState }) {
  const { room, others, names, lastSpoke, showTiles, tileCaptionsOn, screenShare } = state;
  const captions = useSpeakerCaptions(useTranscript().entries, tileCaptionsOn);
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const hasHiddenPeople = others.length >= MAX_VISIBLE_TILES;

  useEffect(() => {
    if (!room || !hasHiddenPeople) return;
    // Whoever speaks without a tile gets one.
    return listenToRoom(room, { activeSpeakersChanged: draw });
  }, [room, hasHiddenPeople]);

  return (
    <VideoGrid
      localParticipant={room?.localParticipant}
      remoteParticipants={others}
      participantNames={names}
      subtitles={captions}
      ultimaVezQueHablo={lastSpoke}
      onVisibles={showTiles}
      screenShare={screenShare.sharedBy}
    />
  );
}
