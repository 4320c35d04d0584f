import { expect, it } from 'vitest';
import { wheelSteps } from './wheelSteps';

it.each([
  ['a notch of a wheel', [120], 1],
  ['a notch on a fine screen', [-60], -1],
  ['a slow stroke over a touchpad', [1, 4, 10, 10, 10, 10, 4, 1], 1],
])('takes %s for one step', (_case, deltas, steps) => {
  const taken = deltas.map((deltaY) => wheelSteps({ deltaY, ctrlKey: false }));
  expect(taken.reduce((sum, step) => sum + step)).toBeCloseTo(-steps);
});

it('follows two fingers that part', () => {
  expect(wheelSteps({ deltaY: -3.5, ctrlKey: true })).toBe(0.5);
});
