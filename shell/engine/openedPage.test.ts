import { expect, it } from 'vitest';
import { placeInMiddle } from './openedPage';

it.each([
  [1920, 1080, { left: 320, top: 120, width: 1280, height: 800 }],
  // Its title bar and its lower edge are on the screen, too.
  [1366, 768, { left: 43, top: 0, width: 1280, height: 728 }],
  [1024, 600, { left: 0, top: 0, width: 1024, height: 560 }],
])('fits the main window on a screen of %d × %d', (width, height, bounds) => {
  expect(placeInMiddle({ left: 0, top: 0, width, height }, { width: 1280, height: 800 })).toEqual(
    bounds,
  );
});
