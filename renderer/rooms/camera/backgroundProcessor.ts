import type { Track, TrackProcessor } from 'livekit-client';

export type BackgroundMode =
  | { mode: 'disabled' }
  | { mode: 'background-blur'; blurRadius: number }
  | { mode: 'virtual-background'; imagePath: string };

/** Sits on the camera's track and draws what the others see. */
export interface BackgroundProcessor extends TrackProcessor<Track.Kind.Video> {
  /** Fails when the effect can't be shown; the camera then goes through as it is. */
  switchTo(mode: BackgroundMode): Promise<void>;
}

export interface BackgroundProcessorFactory {
  /** Whether this computer can do it. Loads nothing. */
  supported(): boolean;
  /** Fetches the code, so that the first effect starts sooner. */
  preload?(): Promise<unknown>;
  /**
   * Draws nothing until its first switch. `onFailure` hears of a camera that came later and goes
   * through as it is, though an effect was chosen.
   */
  makeProcessor(onFailure: (reason: unknown) => void): Promise<BackgroundProcessor>;
}
