/** Taps that one pass of the blur can hold: the centre, and pairs beside it. */
export const MOST_TAPS = 20;

/** The farthest texel that those taps can reach. */
const FARTHEST = 2 * (MOST_TAPS - 1);

const LEAST_SIGMA = 0.1;

/**
 * Weights of a blur in one direction, to be read on both sides of the centre. One linearly filtered
 * sample between two texels reads both, each with its own weight.
 */
export function makeGaussianTaps(sigma: number): { offsets: number[]; weights: number[] } {
  const spread = Number.isFinite(sigma) ? Math.max(LEAST_SIGMA, sigma) : LEAST_SIGMA;
  const weightAt = (texel: number) => Math.exp(-(texel ** 2) / (2 * spread ** 2));
  const reach = Math.min(Math.ceil(3 * spread), FARTHEST);
  const offsets = [0];
  const weights = [1];
  for (let texel = 1; texel <= reach; texel += 2) {
    const near = weightAt(texel);
    const far = texel < reach ? weightAt(texel + 1) : 0;
    if (near + far <= 0) break;
    offsets.push((texel * near + (texel + 1) * far) / (near + far));
    weights.push(near + far);
  }
  const total = weights.reduce((sum, weight) => sum + 2 * weight, -1);
  return { offsets, weights: weights.map((weight) => weight / total) };
}
