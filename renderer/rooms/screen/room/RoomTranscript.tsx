import type { Room } from 'livekit-client';
import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { type RoomTranscript, useRoomTranscript } from '../../captions';

const Transcript = createContext<RoomTranscript>({
  entries: [],
  latest: undefined,
  isSaved: () => true,
  toText: () => '',
});

interface RoomTranscriptProviderProps {
  room: Room | null;
  listenLanguage: string;
  myIdentity: string;
  children: ReactNode;
}

/** Words come many times a second: only what shows them is drawn again, and not the whole room. */
export function RoomTranscriptProvider(props: RoomTranscriptProviderProps) {
  const { room, listenLanguage: myLanguage, myIdentity: myUserId, children } = props;
  const { entries, latest, isSaved, toText } = useRoomTranscript(room, {
    myLanguage,
    myUserId,
    enabled: true,
  });
  const transcript = useMemo(
    () => ({ entries, latest, isSaved, toText }),
    [entries, latest, isSaved, toText],
  );
  return <Transcript value={transcript}>{children}</Transcript>;
}

export function useTranscript(): RoomTranscript {
  return useContext(Transcript);
}
