import type { VisionAssetPaths } from '../backgroundAssets';
import type { Mask } from './refiner';
import type { DrawingCanvas, Picture, PixelPicture } from './webgl';

/** Tells in a camera's frame where the person is. */
export interface PersonFinder {
  /** The mask is good until `take` returns. */
  find(picture: Picture, take: (mask: Mask) => void): void;
  close(): void;
}

/** What the model looks at. A larger picture would only be made smaller again. */
const MODEL_SIZE = { width: 256, height: 144 };

/** The runtime itself, without its files and the model. */
export const loadVision = () =>
  import('@mediapipe/tasks-vision').then(({ FilesetResolver, ImageSegmenter }) => ({
    FilesetResolver,
    ImageSegmenter,
  }));

/**
 * Where a graphics card draws, it finds the person, too, in the context of the canvas on which the
 * result is drawn. A processor that has to draw by itself is ten times faster without that detour.
 */
export async function createPersonFinder(
  { tasksVisionFileSet, modelAssetPath }: VisionAssetPaths,
  canvas: DrawingCanvas,
  hasGraphicsCard: boolean,
): Promise<PersonFinder> {
  const { FilesetResolver, ImageSegmenter } = await loadVision();
  const segmenter = await ImageSegmenter.createFromOptions(
    await FilesetResolver.forVisionTasks(tasksVisionFileSet),
    {
      baseOptions: { modelAssetPath, delegate: hasGraphicsCard ? 'GPU' : 'CPU' },
      canvas: hasGraphicsCard ? canvas : new OffscreenCanvas(MODEL_SIZE.width, MODEL_SIZE.height),
      runningMode: 'VIDEO',
      outputCategoryMask: true,
      outputConfidenceMasks: false,
    },
  );
  return {
    find(picture, take) {
      const seen = 'pixels' in picture ? shrink(picture) : picture;
      segmenter.segmentForVideo(seen, performance.now(), (result) => {
        const mask = result.categoryMask;
        try {
          if (!mask) return;
          const { width, height } = mask;
          if (hasGraphicsCard) take({ width, height, texture: mask.getAsWebGLTexture() });
          else take({ width, height, pixels: mask.getAsUint8Array() });
        } finally {
          result.close();
        }
      });
    },
    close: () => segmenter.close(),
  };
}

/** Leaves pixels out. To have the picture drawn smaller takes longer than to find the person. */
function shrink({ width, height, pixels }: PixelPicture): ImageData {
  const small = new ImageData(MODEL_SIZE.width, MODEL_SIZE.height);
  const [from, to] = [new Uint32Array(pixels.buffer), new Uint32Array(small.data.buffer)];
  for (let y = 0; y < small.height; y++) {
    const row = Math.floor(((y + 0.5) * height) / small.height) * width;
    for (let x = 0; x < small.width; x++) {
      const column = Math.floor(((x + 0.5) * width) / small.width);
      to[y * small.width + x] = from[row + column] ?? 0;
    }
  }
  return small;
}

/** False where the processor plays the graphics card. */
export function hasGraphicsCard(canvas: DrawingCanvas): boolean {
  const gl = canvas.getContext('webgl2') as WebGL2RenderingContext | null;
  const info = gl?.getExtension('WEBGL_debug_renderer_info');
  const name = info && gl?.getParameter(info.UNMASKED_RENDERER_WEBGL);
  return !/swiftshader|llvmpipe|software/i.test(String(name));
}
