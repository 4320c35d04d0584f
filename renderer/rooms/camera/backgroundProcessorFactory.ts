import { visionAssetPaths } from './backgroundAssets';
import type { BackgroundProcessorFactory } from './backgroundProcessor';

/** All that draws comes with the first effect. */
const loadDrawing = () => import('./drawing');

export const backgroundProcessorFactory: BackgroundProcessorFactory = {
  supported() {
    if (typeof window === 'undefined' || typeof document === 'undefined') return false;
    if (!canReachFrames() || !('OffscreenCanvas' in window)) return false;
    // Not every browser that draws so in the page does it also on a canvas of this kind.
    const context = new OffscreenCanvas(1, 1).getContext('webgl2');
    // The engine keeps only a few at a time.
    context?.getExtension('WEBGL_lose_context')?.loseContext();
    return context !== null;
  },

  preload: async () => (await loadDrawing()).loadVision(),

  async makeProcessor(onFailure) {
    const { OurBackgroundProcessor, OurBackgroundTransformer } = await loadDrawing();
    const options = { backgroundDisabled: true, assetPaths: visionAssetPaths() };
    return new OurBackgroundProcessor(new OurBackgroundTransformer(options), onFailure);
  },
};

/** Either as they are, or by playing the camera and filming a canvas. */
function canReachFrames(): boolean {
  if ('MediaStreamTrackProcessor' in window) return 'MediaStreamTrackGenerator' in window;
  return (
    'VideoFrame' in window &&
    'requestVideoFrameCallback' in HTMLVideoElement.prototype &&
    'captureStream' in HTMLCanvasElement.prototype
  );
}
