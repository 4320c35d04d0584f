import type { Room } from 'livekit-client';
import { useCallback, useEffect, useState } from 'react';
import { listenToRoom } from './mediaRoom';

interface AudioUnlock {
  /** The page refuses to play the room's sound. */
  blocked: boolean;
  /** Only helps while a person's click is handled. */
  unlock(): Promise<void>;
}

export function useAudioUnlock(room: Room | null): AudioUnlock {
  const [blocked, setBlocked] = useState(false);

  useEffect(() => {
    if (!room) return;
    let isWatched = true;
    const check = () => {
      if (isWatched) setBlocked(!room.canPlaybackAudio);
    };
    const stopListening = listenToRoom(room, { audioPlaybackChanged: check });
    check();
    room.startAudio().then(check, check);
    return () => {
      isWatched = false;
      stopListening();
      setBlocked(false);
    };
  }, [room]);

  const unlock = useCallback(async () => {
    if (!room) return;
    await room.startAudio().catch(() => {});
    setBlocked(!room.canPlaybackAudio);
  }, [room]);

  return { blocked, unlock };
}
