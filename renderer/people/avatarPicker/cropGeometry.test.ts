import { expect, it } from 'vitest';
import { clampFraming, framedSquare, maxScale, minScale } from './cropGeometry';

const PHOTO = { width: 4000, height: 3000 };
const far = { x: 1000, y: -1000 };

it('covers the square with every picture, and lets it be moved as far as it reaches', () => {
  expect([minScale(PHOTO), maxScale(PHOTO)]).toEqual([0.1, 0.4]);
  expect(clampFraming(PHOTO, { scale: 0, offset: far })).toEqual({
    scale: 0.1,
    offset: { x: 50, y: -0 },
  });
  expect(clampFraming(PHOTO, { scale: 9, offset: far })).toEqual({
    scale: 0.4,
    offset: { x: 650, y: -450 },
  });
  expect(minScale({ width: 0, height: 0 })).toBe(1);
});

it('takes what stands in the square', () => {
  expect(framedSquare(PHOTO, { scale: 0.1, offset: { x: 0, y: 0 } })).toEqual({
    left: 500,
    top: 0,
    side: 3000,
  });
  // Moved to the right, the picture shows more of its left side.
  expect(framedSquare(PHOTO, { scale: 0.1, offset: { x: 50, y: 0 } }).left).toBe(0);
  expect(framedSquare(PHOTO, { scale: 0.4, offset: { x: 0, y: -450 } })).toEqual({
    left: 1625,
    top: 2250,
    side: 750,
  });
});
