import { logger } from '../../../core/log';
import type { VisionAssetPaths } from '../backgroundAssets';
import { loadBackground } from './backgroundPicture';
import { aCompositor, type Background, type Compositor } from './compositor';
import { createPersonFinder, hasGraphicsCard, type PersonFinder } from './personFinder';
import { aRefiner, type CameraPicture, type Refiner } from './refiner';

export interface BackgroundOptions {
  /** The frames go through as they are. */
  backgroundDisabled?: boolean;
  /** In pixels of the camera. */
  blurRadius?: number;
  /** Of the page's own origin. A picture is preferred to a blur. */
  imagePath?: string;
  assetPaths: VisionAssetPaths;
}

/** All that is needed to draw, on one canvas. */
interface Drawing {
  canvas: OffscreenCanvas;
  compositor: Compositor;
  refiner: Refiner;
  finder?: PersonFinder;
  hasGraphicsCard: boolean;
  /** Where the person was last seen. */
  mask?: WebGLTexture;
}

/** A processor that draws by itself looks for the person only so often; they hardly move in between. */
const FRAMES_PER_MASK = 4;

/** It also guides the mask by a smaller picture, no larger than the mask. */
const GUIDE_WIDTH = 256;

/**
 * Draws what stands behind the person into every frame of the camera. Whatever goes wrong, frames keep
 * coming out: at worst one is lost, or they go through as they are.
 */
export class OurBackgroundTransformer {
  /** Hears that nothing can be drawn any more. */
  onFailure: (reason: unknown) => void = () => {};
  private drawing: Drawing | undefined;
  private picture: { image: ImageBitmap; path: string } | undefined;
  /** Counts the requests for pictures: only the last one's is kept. */
  private wanted = 0;
  private frames = 0;
  private pixels = new Uint8Array();

  constructor(private options: BackgroundOptions) {}

  /** For a new camera. Fails when there is nothing to draw with, or when the model can't be had. */
  async init(): Promise<void> {
    if (this.drawing?.finder) return this.forgetThePerson();
    this.destroy();
    const drawing = setUpTheDrawing();
    if (this.picture) drawing.compositor.setPicture(this.picture.image);
    this.drawing = drawing;
    const finder = await createPersonFinder(
      this.options.assetPaths,
      drawing.canvas,
      drawing.hasGraphicsCard,
    );
    // The camera may have gone meanwhile.
    if (this.drawing !== drawing) return finder.close();
    drawing.finder = finder;
  }

  /** The frames go through as they are until the next `init`, which finds the picture still there. */
  destroy(): void {
    const { drawing } = this;
    this.drawing = undefined;
    drawing?.refiner.dispose();
    drawing?.compositor.dispose();
    drawing?.finder?.close();
  }

  /** Holds from the next frame on. Fails, and changes nothing, when a picture can't be had. */
  async update(changes: Partial<BackgroundOptions>): Promise<void> {
    if (changes.imagePath) await this.showPicture(changes.imagePath);
    else if ('imagePath' in changes) this.dropPicture();
    this.options = { ...this.options, ...changes };
  }

  /** Takes one frame at a time. */
  createStream(): TransformStream<VideoFrame, VideoFrame> {
    return new TransformStream({ transform: (frame, out) => this.transform(frame, out) });
  }

  private async transform(
    frame: VideoFrame,
    out: TransformStreamDefaultController<VideoFrame>,
  ): Promise<void> {
    // A frame that somebody has closed already has no size.
    if (frame.codedWidth === 0 || frame.codedHeight === 0) return frame.close();
    let drawn: VideoFrame | undefined;
    try {
      const what = whatToDraw(this.options, this.picture !== undefined);
      if (what && this.drawing) {
        drawn = await this.draw(frame, what, this.drawing);
      } else {
        drawn = frame;
        this.forgetThePerson();
      }
    } catch (error) {
      logger.call.error('[VideoEffects] the frame could not be processed:', error);
    }
    if (drawn !== frame) frame.close();
    if (drawn) out.enqueue(drawn);
  }

  private async draw(frame: VideoFrame, what: Background, drawing: Drawing): Promise<VideoFrame> {
    const { canvas, compositor } = drawing;
    const camera = drawing.hasGraphicsCard ? pictureOf(frame) : await this.readPixels(frame);
    // Another camera may have come meanwhile, with a drawing of its own.
    if (this.drawing !== drawing) return frame;
    const isMaskDue =
      !drawing.mask || drawing.hasGraphicsCard || this.frames % FRAMES_PER_MASK === 0;
    this.frames += 1;
    if (isMaskDue && !this.findThePerson(camera, drawing)) return frame;
    if (!compositor.draw(camera, drawing.mask, what, isMaskDue)) {
      this.giveUp(new Error('The graphics card has let go of the canvas'));
      return frame;
    }
    return new VideoFrame(canvas, { timestamp: frame.timestamp, alpha: 'discard' });
  }

  /** By the next frame that is drawn they may sit elsewhere. */
  private forgetThePerson(): void {
    this.frames = 0;
    this.drawing?.refiner.startAfresh();
  }

  /** False when nothing can be drawn any more. */
  private findThePerson(camera: CameraPicture, drawing: Drawing): boolean {
    let failure: unknown;
    try {
      drawing.finder?.find(camera.picture, (mask) => {
        try {
          drawing.mask = drawing.refiner.refine(mask, camera);
        } catch (error) {
          logger.call.warn(
            '[VideoEffects] the mask could not be refined; the camera goes through as it is:',
            error,
          );
          failure = error;
        }
      });
    } catch (error) {
      logger.call.warn('[VideoEffects] the picture could not be segmented:', error);
      // An old mask does for a moment, but without any the effect would only seem to be on.
      if (!drawing.mask) failure = error;
    }
    if (failure) this.giveUp(failure);
    return !failure;
  }

  /** Where the processor draws, this is much faster than to hand it the frame itself. */
  private async readPixels(frame: VideoFrame): Promise<CameraPicture> {
    const { displayWidth, displayHeight, visibleRect } = frame;
    const { width = displayWidth, height = displayHeight } = visibleRect ?? {};
    if (this.pixels.length !== width * height * 4) this.pixels = new Uint8Array(width * height * 4);
    await frame.copyTo(this.pixels, { format: 'RGBA' });
    const picture = { width, height, pixels: this.pixels };
    return { width: displayWidth, height: displayHeight, picture };
  }

  private async showPicture(path: string): Promise<void> {
    if (this.picture?.path === path) return;
    this.wanted += 1;
    const request = this.wanted;
    try {
      const image = await loadBackground(path);
      if (request !== this.wanted) return image.close();
      this.dropPicture();
      this.picture = { image, path };
      this.drawing?.compositor.setPicture(image);
    } catch (error) {
      logger.call.warn('[VideoEffects] the background could not be loaded:', error);
      throw error;
    }
  }

  private dropPicture(): void {
    this.wanted += 1;
    this.picture?.image.close();
    this.picture = undefined;
  }

  private giveUp(reason: unknown): void {
    this.destroy();
    this.onFailure(reason);
  }
}

function whatToDraw(
  { backgroundDisabled, blurRadius }: BackgroundOptions,
  hasPicture: boolean,
): Background | undefined {
  if (backgroundDisabled) return undefined;
  if (hasPicture) return { kind: 'picture' };
  return blurRadius === undefined ? undefined : { kind: 'blur', radius: blurRadius };
}

function setUpTheDrawing(): Drawing {
  const canvas = new OffscreenCanvas(1, 1);
  try {
    const compositor = aCompositor(canvas);
    const hasCard = hasGraphicsCard(canvas);
    const refiner = aRefiner(canvas, hasCard ? undefined : GUIDE_WIDTH);
    return { canvas, compositor, refiner, hasGraphicsCard: hasCard };
  } catch (error) {
    logger.call.warn(
      '[VideoEffects] the background cannot be drawn here; the camera goes through as it is',
    );
    throw error;
  }
}

function pictureOf(frame: VideoFrame): CameraPicture {
  return { width: frame.displayWidth, height: frame.displayHeight, picture: frame };
}
