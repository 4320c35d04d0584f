import type { Room } from 'livekit-client';
import { useCallback, useEffect, useState } from 'react';
import { listenToRoom, mixerOf } from './mediaRoom';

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
      if (isWatched) setBlocked(isSilenced(room));
    };
    const stopListening = listenToRoom(room, { audioPlaybackChanged: check });
    const mixer = mixerOf(room);
    const followMixer = () => {
      check();
      // One that a telephone call or an alarm has interrupted goes on only at a press.
      if (mixer?.state === 'suspended') mixer.resume().catch(() => {});
    };
    mixer?.addEventListener('statechange', followMixer);
    check();
    room.startAudio().then(check, check);
    return () => {
      isWatched = false;
      mixer?.removeEventListener('statechange', followMixer);
      stopListening();
      setBlocked(false);
    };
  }, [room]);

  const unlock = useCallback(async () => {
    if (!room) return;
    await Promise.allSettled([room.startAudio(), mixerOf(room)?.resume()]);
    setBlocked(isSilenced(room));
  }, [room]);

  return { blocked, unlock };
}

/** By the browser, or by the system that has stopped what mixes the voices. */
function isSilenced(room: Room): boolean {
  const { state = 'running' } = mixerOf(room) ?? {};
  return !room.canPlaybackAudio || (state !== 'running' && state !== 'closed');
}
