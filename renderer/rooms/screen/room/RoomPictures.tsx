import { useSpeakerCaptions } from '../../captions';
import { useTilesForSpeakers } from '../useTilesForSpeakers';
import { VideoGrid } from '../VideoGrid';
import { useTranscript } from './RoomTranscript';
import type { RoomState } from './useRoomState';

/** Everybody in the room, each with what he or she has just said. */
export function RoomPictures({ state }: { state: RoomState }) {
  const { room, others, names, lastSpoke, showTiles, tileCaptionsOn, screenShare } = state;
  const captions = useSpeakerCaptions(useTranscript().entries, tileCaptionsOn);
  useTilesForSpeakers(room, others.length);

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
