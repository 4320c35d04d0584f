/*
 * Checks the numbers that the shaders are fed: sample offsets and weights of a blur, the grid on
 * which a mask is refined, and the part of a picture that fills the frame. The functions are
 * called directly with plain numbers, so no canvas or context is made. The tests share no state.
 */
import { expect, it } from 'vitest';
import { coverScale } from './compositor';
import { MOST_TAPS, makeGaussianTaps } from './gaussianTaps';
import { planRefinement } from './refinement';

it.each([
  ['a soft blur', 3.5, [0, 1.469, 3.429, 5.39, 7.352, 9.315, 11]],
  ['next to no blur', 0, [0, 1]],
  ['no number', Number.NaN, [0, 1]],
])('reads two texels with each tap of %s', (_, sigma, offsets) => {
  const taps = makeGaussianTaps(sigma);
  expect(taps.offsets).toHaveLength(offsets.length);
  offsets.forEach((offset, at) => {
    expect(taps.offsets[at]).toBeCloseTo(offset, 2);
  });
});

it.each([0.1, 3.5, 7, 1000])('neither brightens nor darkens by a blur of %d', (sigma) => {
  const { weights } = makeGaussianTaps(sigma);
  const [center = 0, ...sides] = weights;
  expect(weights.length).toBeLessThanOrEqual(MOST_TAPS);
  expect(center + 2 * sides.reduce((sum, weight) => sum + weight, 0)).toBeCloseTo(1);
});

// The first row by hand: the guide is 640 wide, 2.5 times the mask, which gives a spread of 5. The
// step is 0.66 times its root, 1.476, and 5 / 1.476 rounds to 3 taps.
it.each([
  [{ width: 1280, height: 720 }, { width: 640, height: 360, taps: 3 }, 1.476],
  [{ width: 640, height: 480 }, { width: 640, height: 480, taps: 4 }, 1.704],
  [{ width: 160, height: 90 }, { width: 160, height: 90, taps: 1 }, 1],
])('refines a mask by the edges of a camera of %o', (camera, plan, step) => {
  const refinement = planRefinement({ width: 256, height: 144 }, camera);
  expect(refinement).toMatchObject(plan);
  expect(refinement.step).toBeCloseTo(step, 3);
});

it.each([
  ['wider', 2, 1, [0.5, 1]],
  ['taller', 0.5, 1, [1, 0.5]],
  ['absent', 0, 1, [1, 1]],
])('crops a picture that is %s, and never stretches it', (_, picture, frame, scale) => {
  expect(coverScale(picture, frame)).toEqual(scale);
});
