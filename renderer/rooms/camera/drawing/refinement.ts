/** The camera's picture that guides the mask's edges is at most this wide. */
const GUIDE_WIDTH = 640;

/** In texels of the guide, for each texel of the mask. */
const SPREAD = 2;

const MOST_TAPS = 4;

interface Refinement {
  width: number;
  height: number;
  /** Between two taps, in texels of the guide. */
  step: number;
  /** To each side. */
  taps: number;
  /** In texture coordinates. */
  spread: number;
}

interface Size {
  width: number;
  height: number;
}

/** How a mask is brought to the edges of the camera's picture. */
export function planRefinement(mask: Size, camera: Size, guideWidth = GUIDE_WIDTH): Refinement {
  const width = Math.min(guideWidth, camera.width);
  const height = Math.max(1, Math.round((camera.height / camera.width) * width));
  const spread = SPREAD * Math.max(width / mask.width, height / mask.height);
  const step = Math.max(1, Math.sqrt(spread) * 0.66);
  return {
    width,
    height,
    step,
    taps: Math.min(MOST_TAPS, Math.max(1, Math.round(spread / step))),
    spread: Math.max(1 / width, 1 / height) * spread,
  };
}
