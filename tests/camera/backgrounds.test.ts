/*
 * Drives two browser pages in one room: Ana's sends a camera picture through the background
 * effects, and Bea's measures what arrives, so most checks rest on received pixels instead of the
 * sender's own state. The tests share the room, both pages and the camera that beforeAll opens,
 * and they run in order. Several begin by measuring the plain picture, so the test before them has
 * to end without an effect. Waiting goes through see, which polls Bea's page until the measured
 * areas match.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestRooms, type TestRooms } from '../../service/rooms/testing';
import { openCameraPage } from './cameraPage';
import type { Area, CameraPage, Look } from './page';

declare const window: CameraPage & typeof globalThis;

/**
 * Shares of the picture, taken from its left and top. At 640 by 360 the face covers columns 282 to
 * 358 and rows 108 to 190.
 */
const AREAS: Record<string, Area> = {
  face: [0.44, 0.3, 0.56, 0.53],
  books: [0, 0.05, 0.22, 0.95],
};

/** Without a graphics card a crowded computer draws a picture a second. */
const PATIENCE = { timeout: 60_000 };

let rooms: TestRooms;
let camera: Awaited<ReturnType<typeof openCameraPage>>;
let ana: Page;
let bea: Page;
/**
 * Holds the addresses that Ana's page asks for once it has loaded; the last test reads them.
 */
const requests: string[] = [];

beforeAll(async () => {
  rooms = await startTestRooms();
  rooms.open({ name: 'call', translated: false });
  camera = await openCameraPage({ width: 640, height: 360 });
  ana = camera.page;
  ana.on('request', (request) => requests.push(request.url()));
  bea = await camera.openAnother();
  await join(ana, 'ana');
  await join(bea, 'bea');
  await openCamera();
});
afterAll(async () => {
  // The question marks let the cleanup run when beforeAll failed before it assigned these.
  await camera?.close();
  await rooms?.close();
});

async function join(page: Page, identity: string): Promise<void> {
  const languages = { spokenLanguage: 'es', listenLanguage: 'es' };
  const pass = rooms.pass({ room: 'call', identity, name: identity, ...languages });
  // evaluate hands over a single argument, so address and pass travel as one tuple.
  await page.evaluate(([address, pass]) => window.join(address, pass), [
    rooms.addressFor(rooms.host),
    pass,
  ] as const);
}

/**
 * The default is read at each call, so it finds the page that beforeAll assigns later.
 */
const openCamera = (page = ana) => page.evaluate(() => window.openCamera(640, 360));
const show = (effect: Parameters<CameraPage['show']>[0]) =>
  ana.evaluate((effect) => window.show(effect), effect);

/** Ana, or somebody else, once they arrive at Bea's like this. */
async function see(isExpected: (look: Record<string, Look>) => boolean, whom = 'ana') {
  let seen: Record<string, Look> | null = null;
  await expect
    .poll(async () => {
      seen = await bea.evaluate(([whom, areas]) => window.look(whom, areas), [
        whom,
        AREAS,
      ] as const);
      // Returning the look itself while it does not fit puts the measured values into the message
      // of a timeout. Null means that no camera has arrived yet, and the poll goes on.
      return seen !== null && isExpected(seen) ? 'as expected' : seen;
    }, PATIENCE)
    .toBe('as expected');
  return seen as unknown as Record<string, Look>;
}

/** As a fault of its driver does. */
async function crashGraphics(): Promise<void> {
  const engine = await ana.context().browser()?.newBrowserCDPSession();
  await engine?.send('Browser.crashGpuProcess');
}

/** From 0 for the same colour to 255. */
function distance(one: Look | undefined, other: Look | undefined): number {
  const [a = [], b = []] = [one?.color, other?.color];
  // The channel that differs most decides: [10, 20, 30] against [12, 20, 25] gives 5.
  return Math.max(...a.map((value, channel) => Math.abs(value - (b[channel] ?? 0))));
}

it('shows the others the person as they are, and blurs or replaces what is behind them', async () => {
  // Waits for detail in the books, because the limits below are shares of this first measurement.
  const plain = await see(({ face, books }) => !!face && !!books && books.sharpness > 5);
  const sharpness = plain.books?.sharpness ?? 0;
  // Colour alone would also accept a blurred face, so it must keep 70 percent of its sharpness
  // too.
  const isThePerson = ({ face }: Record<string, Look>) =>
    distance(face, plain.face) < 8 && (face?.sharpness ?? 0) > (plain.face?.sharpness ?? 0) * 0.7;

  await show('soft');
  const blurred = await see(
    (now) => isThePerson(now) && (now.books?.sharpness ?? 9) < sharpness / 3,
  );
  // Blurring mixes neighbours but hardly moves the mean colour; another picture in their place
  // would.
  expect(distance(blurred.books, plain.books)).toBeLessThan(20);

  await show('image:starship');
  const isReplaced = (now: Record<string, Look>) =>
    isThePerson(now) && distance(now.books, plain.books) > 40;
  await see(isReplaced);
  // The effect is not chosen again here: it has to hold for a camera that is closed and reopened.
  await ana.evaluate(() => window.closeCamera());
  await openCamera();
  await see(isReplaced);

  await show('none');
  await see((now) => isThePerson(now) && (now.books?.sharpness ?? 0) > sharpness * 0.7);
});

it('shows nobody the room while the camera turns, or when the graphics card fails', async () => {
  const { books: room } = await see(({ books }) => (books?.sharpness ?? 0) > 5);
  const showsRoom = (books?: Look) => distance(books, room) < 40;
  await show('image:starship');
  const { books: starship } = await see(({ books }) => !showsRoom(books));
  // Has to start before the first flip, as it looks only at tracks subscribed from here on.
  await bea.evaluate((area) => window.watchNewCameras(area), AREAS.books as Area);
  const arrived = () => bea.evaluate(() => window.watched);
  // The list keeps growing over both flips, so 10 and 20 are totals.
  for (const count of [10, 20]) {
    await ana.evaluate(() => window.flipCamera());
    await expect.poll(async () => (await arrived()).length, PATIENCE).toBeGreaterThan(count);
  }
  // Goes through the collected pictures one by one, since polling with see could miss a single
  // frame of the room.
  expect((await arrived()).filter(showsRoom)).toEqual([]);

  await crashGraphics();
  // Counted after the crash, so that 20 further pictures show that the camera is sending again.
  const count = (await arrived()).length;
  await expect.poll(async () => (await arrived()).length, PATIENCE).toBeGreaterThan(count + 20);
  expect((await arrived()).filter(showsRoom)).toEqual([]);
  await see(({ books }) => distance(books, starship) < 10);
  await show('none');
});

it('turns the camera off where the background can never be drawn again, until its next press', async () => {
  const { books: room } = await see(({ books }) => (books?.sharpness ?? 0) > 5);
  await show('image:starship');
  await see(({ books }) => distance(books, room) > 40);
  // The listener of the test before still runs in Bea's page and adds to whatever list is there.
  await bea.evaluate(() => {
    window.watched = [];
  });
  // Comes before the crash, so that no new context can be had afterwards. It lasts until the page
  // is reloaded, which is why this test ends with a reload and a new join.
  await ana.evaluate(() => {
    OffscreenCanvas.prototype.getContext = () => null;
  });
  await crashGraphics();
  await expect.poll(() => ana.evaluate(() => window.isCameraOn()), PATIENCE).toBe(false);
  const watched = await bea.evaluate(() => window.watched);
  expect(watched.filter((books) => distance(books, room) < 40)).toEqual([]);
  await openCamera();
  await see(({ books }) => distance(books, room) < 20);
  await ana.reload();
  await join(ana, 'ana');
  await openCamera();
});

it('replaces the background also in browsers that give no frames of a camera', async () => {
  const plain = await see(({ books }) => (books?.sharpness ?? 0) > 5);
  const cleo = await camera.openAnother();
  // Only Cleo's page loses it; Bea's needs it to take frames for look.
  await cleo.evaluate(() => Reflect.deleteProperty(window, 'MediaStreamTrackProcessor'));
  await join(cleo, 'cleo');
  await openCamera(cleo);
  await cleo.evaluate(() => window.show('image:starship'));
  await see(
    ({ face, books }) => distance(face, plain.face) < 8 && distance(books, plain.books) > 40,
    'cleo',
  );
  await cleo.close();
});

it('tells nobody else that a background was used', async () => {
  await show('soft');
  // What the runtime has to report would go out with its end.
  await ana.evaluate(() => window.endEffects());
  const own = [new URL(ana.url()).host, rooms.host];
  // Shows that the list did record the loading of a model, without which the empty result below
  // would prove little.
  expect(requests.some((address) => address.endsWith('.tflite'))).toBe(true);
  expect(requests.filter((address) => !own.includes(new URL(address).host))).toEqual([]);
});
