/*
 * Times the same number of camera frames twice in one page, first plain and then blurred, and
 * limits the difference between the two, not their ratio.
 */
import { openCameraPage } from '../../tests/camera/cameraPage';
import type { CameraPage } from '../../tests/camera/page';
import type { Figure } from './figure';

declare const window: CameraPage & typeof globalThis;

const FRAMES = 60;
const SOFT_RADIUS = 14;
const MOST_MS = 40;

/** What the blur of the background costs where no graphics card draws it. */
export async function measureCamera(): Promise<Figure[]> {
  const { page, close } = await openCameraPage({ width: 1280, height: 720 });
  try {
    // Without a radius the frames are the plain ones of the baseline.
    const time = (blurRadius?: number) =>
      page.evaluate(([count, radius]) => window.timeFrames(count, radius), [
        FRAMES,
        blurRadius,
      ] as const);
    const baseline = await time();
    // With a baseline of 12 ms, 50 ms keeps the limit (38 more) and 53 ms doesn't (41 more).
    const value = await time(SOFT_RADIUS);
    return [
      {
        name: 'a blurred frame of 1280 × 720, without a graphics card',
        value,
        baseline,
        unit: 'ms',
        limit: `at most ${MOST_MS} ms more than a plain one`,
        isKept: value - baseline <= MOST_MS,
      },
    ];
  } finally {
    await close();
  }
}
