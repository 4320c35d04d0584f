import { afterAll, beforeAll, expect, it } from 'vitest';
import { openCameraPage } from './cameraPage';
import type { Area, CameraPage, Look } from './page';

declare const window: CameraPage & typeof globalThis;

const AREAS: Record<string, Area> = { face: [280, 110, 360, 190], books: [0, 20, 145, 340] };

let camera: Awaited<ReturnType<typeof openCameraPage>>;
const requests: string[] = [];

beforeAll(async () => {
  camera = await openCameraPage({ width: 640, height: 360 });
  camera.page.on('request', (request) => requests.push(request.url()));
  await camera.page.evaluate(() => window.openCamera(640, 360));
});
afterAll(() => camera?.close());

const look = () => camera.page.evaluate((areas) => window.look(areas), AREAS);
const show = (effect: Parameters<CameraPage['show']>[0]) =>
  camera.page.evaluate((effect) => window.show(effect), effect);

/** From 0 for the same colour to 255. */
function distance(one: Look | undefined, other: Look | undefined): number {
  return Math.max(
    ...[0, 1, 2].map((at) => Math.abs((one?.color[at] ?? 0) - (other?.color[at] ?? 0))),
  );
}

it('keeps the person as they are and blurs or replaces what is behind them', async () => {
  const plain = await look();
  expect(plain.books?.sharpness).toBeGreaterThan(5);

  await show('soft');
  const blurred = await look();
  expect(blurred.books?.sharpness).toBeLessThan((plain.books?.sharpness ?? 0) / 3);
  expect(distance(blurred.books, plain.books)).toBeLessThan(20);

  await show('image:starship');
  const replaced = await look();
  expect(distance(replaced.books, plain.books)).toBeGreaterThan(40);

  for (const { face } of [blurred, replaced]) {
    expect(distance(face, plain.face)).toBeLessThan(4);
    expect(face?.sharpness).toBeGreaterThan((plain.face?.sharpness ?? 0) * 0.9);
  }

  await show('none');
  expect(distance((await look()).books, plain.books)).toBeLessThan(4);
});

it('tells nobody that a background was used', async () => {
  await show('soft');
  // What the runtime has to report would go out with its end.
  await camera.page.evaluate(() => window.leave());
  const { origin } = new URL(camera.page.url());
  expect(requests.some((address) => address.endsWith('.tflite'))).toBe(true);
  expect(requests.filter((address) => new URL(address).origin !== origin)).toEqual([]);
});
