import type { Participant, Room, RoomEventCallbacks } from 'livekit-client';
import { useEffect, useState } from 'react';
import { listenToRoom } from '../../session';

interface SharedScreen {
  /** The person's own screen is seen by the others. */
  sharing: boolean;
  /** Whose screen the room shows. */
  sharedBy: Participant | null;
}

const NOBODY: SharedScreen = { sharing: false, sharedBy: null };

const EVENTS = [
  'localTrackPublished',
  'localTrackUnpublished',
  'trackPublished',
  'trackUnpublished',
  'trackSubscribed',
  'participantDisconnected',
] as const satisfies (keyof RoomEventCallbacks)[];

/** Of several shared screens the others' come first. */
export function useSharedScreen(room: Room | null): SharedScreen {
  const [shared, setShared] = useState(NOBODY);
  useEffect(() => {
    if (!room) return;
    const read = () => {
      const sharing = sharesScreen(room.localParticipant);
      const other = [...room.remoteParticipants.values()].find(sharesScreen);
      const sharedBy = other ?? (sharing ? room.localParticipant : null);
      setShared((before) =>
        before.sharing === sharing && before.sharedBy === sharedBy ? before : { sharing, sharedBy },
      );
    };
    read();
    const stopListening = listenToRoom(
      room,
      Object.fromEntries(EVENTS.map((name) => [name, read])),
    );
    return () => {
      stopListening();
      setShared(NOBODY);
    };
  }, [room]);
  return shared;
}

function sharesScreen(participant: Participant): boolean {
  return [...participant.trackPublications.values()].some(
    ({ source }) => source === 'screen_share',
  );
}
