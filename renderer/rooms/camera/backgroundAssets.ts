import type { BackgroundPicture } from './backgroundEffects';

/** Where the runtime that finds the person has its own files, and its model. */
export interface VisionAssetPaths {
  tasksVisionFileSet: string;
  modelAssetPath: string;
}

export function theBackgroundUrl(picture: BackgroundPicture): string {
  return besideThePage(`fondos/${picture}.jpg`);
}

export function theThumbnailUrl(picture: BackgroundPicture): string {
  return besideThePage(`fondos/${picture}-thumb.jpg`);
}

export function visionAssetPaths(): VisionAssetPaths {
  return {
    tasksVisionFileSet: besideThePage('models/wasm'),
    modelAssetPath: besideThePage('models/selfie_segmenter_landscape.tflite'),
  };
}

function besideThePage(path: string): string {
  return new URL(`./${path}`, document.baseURI).href;
}
