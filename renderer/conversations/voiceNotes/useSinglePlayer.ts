import { useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { claimActivePlayer, releaseActivePlayer } from './activePlayer';
import { lengthOf } from './playback';

const STILL = {
  isPlaying: false,
  /** In seconds, like the duration, which is 0 until it is known. */
  progress: 0,
  duration: 0,
};

/** Plays an address; whatever else plays in this window pauses. */
export function useSinglePlayer(address: string) {
  const [state, setState] = useState(STILL);
  const player = useRef<HTMLAudioElement>(null);

  useEffect(() => {
    if (!address) return;
    const audio = new Audio();
    // Only its length, which shows before the first press.
    audio.preload = 'metadata';
    audio.src = address;
    const show = (changes: Partial<typeof STILL>) => {
      if (player.current === audio) setState((shown) => ({ ...shown, ...changes }));
    };
    audio.onloadedmetadata = () => show({ duration: lengthOf(audio) });
    audio.ontimeupdate = () => show({ progress: audio.currentTime });
    audio.onplaying = () => {
      claimActivePlayer(audio, () => audio.pause());
      show({ isPlaying: true });
    };
    audio.onpause = () => {
      releaseActivePlayer(audio);
      show({ isPlaying: false });
    };
    audio.onended = () => show({ progress: 0 });
    player.current = audio;
    return () => {
      audio.pause();
      player.current = null;
      setState(STILL);
    };
  }, [address]);

  return {
    ...state,

    toggle(): void {
      const audio = player.current;
      if (audio?.paused) {
        audio.play().catch((error) => {
          logger.messaging.error('[VoiceMessageBubble] No se pudo reproducir el audio:', error);
        });
      } else audio?.pause();
    },
  };
}
