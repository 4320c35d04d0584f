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
   * Draws nothing until its first switch. `onFailure` hears that a chosen effect can't be drawn any more;
   * until the processor is taken off, no new picture reaches the others.
   */
  makeProcessor(onFailure: (reason: unknown) => void): Promise<BackgroundProcessor>;
}
