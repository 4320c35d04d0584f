import type { VideoProcessorOptions } from 'livekit-client';
import type { BackgroundMode, BackgroundProcessor } from '../backgroundProcessor';
import { openFramePath } from './framePath';
import type { BackgroundOptions, OurBackgroundTransformer } from './OurBackgroundTransformer';

/** Leads the camera's frames through the transformer, into a track of its own. */
export class OurBackgroundProcessor implements BackgroundProcessor {
  readonly name = 'background-processor';
  /** Without one the client sends the camera as it is. */
  processedTrack: MediaStreamTrack | undefined;
  private failure: { reason: unknown } | undefined;
  private frames = new AbortController();

  constructor(
    private readonly transformer: OurBackgroundTransformer,
    private readonly onFailure: (reason: unknown) => void,
  ) {
    transformer.onFailure = onFailure;
  }

  /** Never fails: a camera must open though its background can't be drawn. */
  async init({ track }: VideoProcessorOptions): Promise<void> {
    this.stopFrames();
    this.failure = undefined;
    const { signal } = this.frames;
    try {
      await this.transformer.init();
    } catch (reason) {
      // A newer camera draws by now.
      if (signal.aborted) return;
      this.transformer.destroy();
      this.failure = { reason };
    }
    // A camera that is off comes with another track once it is on again.
    if (signal.aborted || track.readyState === 'ended') return;
    try {
      // Also when nothing can be drawn: a chosen effect then holds the frames back.
      const path = openFramePath(track);
      path.frames
        .pipeThrough(this.transformer.createStream(), { signal })
        .pipeTo(path.drawn, { signal })
        .catch(() => {
          // The camera or its receiver has gone.
        });
      this.processedTrack = path.track;
    } catch (reason) {
      this.failure = { reason };
      this.onFailure(reason);
    }
  }

  restart(options: VideoProcessorOptions): Promise<void> {
    return this.init(options);
  }

  async destroy(): Promise<void> {
    this.stopFrames();
    this.transformer.destroy();
  }

  async switchTo(mode: BackgroundMode): Promise<void> {
    await this.transformer.update(optionsFor(mode));
    // Also that of a camera which was opened while the picture loaded.
    if (this.failure && mode.mode !== 'disabled' && !this.transformer.canDraw()) {
      throw this.failure.reason;
    }
  }

  private stopFrames(): void {
    this.frames.abort();
    this.frames = new AbortController();
    this.processedTrack?.stop();
    this.processedTrack = undefined;
  }
}

function optionsFor(mode: BackgroundMode): Partial<BackgroundOptions> {
  switch (mode.mode) {
    case 'disabled':
      return { backgroundDisabled: true };
    case 'background-blur':
      return { backgroundDisabled: false, blurRadius: mode.blurRadius, imagePath: undefined };
    case 'virtual-background':
      return { backgroundDisabled: false, imagePath: mode.imagePath };
  }
}
