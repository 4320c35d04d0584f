import { visionAssetPaths } from './backgroundAssets';
import type { BackgroundProcessorFactory } from './backgroundProcessor';

/** All that draws comes with the first effect. */
const loadDrawing = () => import('./drawing');

export const backgroundProcessorFactory: BackgroundProcessorFactory = {
  supported() {
    if (typeof window === 'undefined' || typeof document === 'undefined') return false;
    if (!('MediaStreamTrackProcessor' in window && 'MediaStreamTrackGenerator' in window)) {
      return false;
    }
    const context = document.createElement('canvas').getContext('webgl2');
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
