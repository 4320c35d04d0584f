import { useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { MicrophoneArbiter } from '../../core/sound';
import { claimActivePlayer, releaseActivePlayer } from './activePlayer';
import { lengthOf } from './playback';

const STILL = {
  isPlaying: false,
  /** In seconds, like the duration, which is 0 until it is known. */
  progress: 0,
  duration: 0,
};

export interface SinglePlayerOptions {
  /** For an address that was only fetched to be played. */
  playsAtOnce?: boolean;
  /** Always the same function. */
  onFailure?(error: unknown): void;
}

/** Plays an address; whatever else plays in this window pauses. */
export function useSinglePlayer(address: string, options: SinglePlayerOptions = {}) {
  const { playsAtOnce = false, onFailure = logSilence } = options;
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
    // Again at the end of a recording that doesn't say how long it is.
    audio.ondurationchange = () => show({ duration: lengthOf(audio) });
    audio.ontimeupdate = () => show({ progress: audio.currentTime });
    audio.onplaying = () => {
      claimActivePlayer(audio, () => audio.pause());
      show({ isPlaying: true });
    };
    audio.onpause = () => {
      releaseActivePlayer(audio);
      show({ isPlaying: false });
    };
    // Also at any time after the first sound, when the computer's sound server ends.
    audio.onerror = () => audio.pause();
    audio.onended = () => show({ progress: 0 });
    player.current = audio;
    // Behind the window of a call nobody finds its button.
    const stopListening = MicrophoneArbiter.onSilenced('player', () => audio.pause());
    if (playsAtOnce) play(audio, onFailure);
    return () => {
      stopListening();
      audio.pause();
      player.current = null;
      setState(STILL);
    };
  }, [address, playsAtOnce, onFailure]);

  return {
    ...state,

    toggle(): void {
      const audio = player.current;
      if (audio?.paused) play(audio, onFailure);
      else audio?.pause();
    },
  };
}

function play(audio: HTMLAudioElement, onFailure: (error: unknown) => void): void {
  if (audio.error) {
    // It would run without a sound.
    const { currentTime } = audio;
    audio.load();
    audio.currentTime = currentTime;
  }
  audio.play().catch((error) => {
    // Whoever pauses before the first sound breaks it off.
    if (error?.name !== 'AbortError') onFailure(error);
  });
}

function logSilence(error: unknown): void {
  logger.messaging.error('[VoiceMessageBubble] No se pudo reproducir el audio:', error);
}
