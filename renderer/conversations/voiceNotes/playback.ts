import { logFailure, logger } from '../../core/log';
import { createObservedState } from './observedState';

export interface PlaybackState {
  isPlaying: boolean;
  isPaused: boolean;
  /** In seconds, like the position. */
  duration: number;
  currentPosition: number;
  /** The address that plays. */
  filePath: string | null;
}

const STOPPED: PlaybackState = {
  isPlaying: false,
  isPaused: false,
  duration: 0,
  currentPosition: 0,
  filePath: null,
};

/** Plays one address at a time. */
export function createPlayback() {
  const playbackState = createObservedState(
    STOPPED,
    '❌ [VoiceMessageService] Error in playback callback:',
  );
  let audioElement: HTMLAudioElement | undefined;

  function stopPlayback(): void {
    if (audioElement) {
      audioElement.pause();
      audioElement.currentTime = 0;
      audioElement = undefined;
    }
    playbackState.set(STOPPED);
  }

  function createPlayer(address: string): HTMLAudioElement {
    const player = new Audio(address);
    const on = (event: string, act: () => void) =>
      player.addEventListener(event, () => {
        // The events of a former player can arrive after the next one began.
        if (player === audioElement) act();
      });
    on('loadedmetadata', () => playbackState.set({ duration: lengthOf(player) }));
    on('timeupdate', () => playbackState.set({ currentPosition: player.currentTime }));
    on('ended', () => {
      logger.messaging.log('🔊 [VoiceMessageService] Playback completed');
      playbackState.set({ ...STOPPED, duration: lengthOf(player) });
    });
    on('error', () => {
      logger.messaging.error('❌ [VoiceMessageService] Playback error:', player.error);
      playbackState.set(STOPPED);
    });
    return player;
  }

  return {
    startPlayback: (address: string) =>
      logFailure('❌ [VoiceMessageService] Error starting playback:', async () => {
        stopPlayback();
        logger.messaging.log(`🔊 [VoiceMessageService] Starting playback: ${address}`);
        const player = createPlayer(address);
        audioElement = player;
        await player.play();
        playbackState.set({
          ...STOPPED,
          isPlaying: true,
          duration: lengthOf(player),
          filePath: address,
        });
        logger.messaging.log('✅ [VoiceMessageService] Playback started');
      }),

    pausePlayback(): void {
      if (!audioElement) return;
      audioElement.pause();
      playbackState.set({ isPlaying: false, isPaused: true });
    },

    resumePlayback: () =>
      logFailure('❌ [VoiceMessageService] Error resuming playback:', async () => {
        if (!audioElement) return;
        await audioElement.play();
        playbackState.set({ isPlaying: true, isPaused: false });
      }),

    stopPlayback,

    seekTo(seconds: number): void {
      if (audioElement) audioElement.currentTime = seconds;
    },

    setVolume(factor: number): void {
      if (audioElement) audioElement.volume = clamp(factor, 0, 1);
    },

    setPlaybackSpeed(factor: number): void {
      if (audioElement) audioElement.playbackRate = clamp(factor, 0.5, 2);
    },

    subscribeToPlayback: playbackState.subscribe,
    getPlaybackState: playbackState.get,
    isPlaying: () => playbackState.get().isPlaying,
  };
}

/** In seconds; 0 for what can't be read. */
export function getAudioDuration(address: string): Promise<number> {
  return new Promise((resolve) => {
    const player = new Audio();
    player.preload = 'metadata';
    player.onloadedmetadata = () => resolve(lengthOf(player));
    player.onerror = () => resolve(0);
    player.src = address;
  });
}

/** Some recorders write a file without its length, which then counts as endless. */
export function lengthOf(player: HTMLMediaElement): number {
  return Number.isFinite(player.duration) ? player.duration : 0;
}

function clamp(value: number, least: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
