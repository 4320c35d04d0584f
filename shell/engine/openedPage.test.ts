import { describe, expect, it, vi } from 'vitest';
import type { DevTools } from './devTools';
import { createOpenedPage, type OpenedPage } from './openedPage';

const MAIN_WINDOW = { width: 1280, height: 800 };
const SMALLEST = { width: 900, height: 600 };
const SECOND_SCREEN = { left: 1920, top: 0, width: 1280, height: 1024, scale: 1 };

function openPage(width: number, height: number, scale: number) {
  const screen = { left: 0, top: 0, width, height, scale };
  const send = vi.fn(async (name: string, _params?: object) =>
    name === 'Runtime.evaluate' ? { result: { value: screen } } : { windowId: 1 },
  );
  const devTools = { send, session: () => ({ send }) } as unknown as DevTools;
  return { page: createOpenedPage(devTools, { sessionId: '', targetId: '' }), send };
}

it.each([
  [1920, 1080, 1, { left: 320, top: 160, ...MAIN_WINDOW }, SMALLEST],
  // Its title bar and its lower edge are on the screen, too.
  [1366, 768, 1, { left: 43, top: 40, width: 1280, height: 728 }, SMALLEST],
  [1920, 1080, 2, { left: 320, top: 160, ...MAIN_WINDOW }, { width: 1800, height: 1200 }],
  [960, 540, 2, { left: 0, top: 40, width: 960, height: 500 }, { width: 1800, height: 1000 }],
])('fits a window on %d × %d at a scale of %d', async (width, height, scale, bounds, smallest) => {
  const { page, send } = openPage(width, height, scale);
  await page.place(MAIN_WINDOW);
  expect(send).toHaveBeenLastCalledWith('Browser.setWindowBounds', { windowId: 1, bounds });
  expect(await page.onDisplay(SMALLEST)).toEqual(smallest);
});

it.each([
  ['on the screen of another one', 1920, async () => ({ result: { value: SECOND_SCREEN } })],
  ['on its own while the other one is busy', 0, () => new Promise(() => {})],
  ['on its own when the other one has gone', 0, () => Promise.reject(new Error('No session'))],
])('opens a window %s', async (_where, left, send) => {
  const { page, send: tell } = openPage(1280, 1024, 1);
  await page.place(MAIN_WINDOW, { session: { send } } as unknown as OpenedPage);
  const bounds = { left, top: 132, ...MAIN_WINDOW };
  expect(tell).toHaveBeenLastCalledWith('Browser.setWindowBounds', { windowId: 1, bounds });
});

describe('a window at another scale than the last time', () => {
  const screen = { left: 0, top: 0, width: 1920, height: 1080, scale: 1 };
  const bounds = { width: 0, height: 0 };
  const send = vi.fn(async (name: string, _params?: object) =>
    name === 'Runtime.evaluate' ? { result: { value: screen } } : { windowId: 1, bounds },
  );
  const devTools = { send, session: () => ({ send }) } as unknown as DevTools;
  const changes = () =>
    send.mock.calls
      .filter(([name]) => name === 'Browser.setWindowBounds')
      .map(([, params]) => {
        const { width, height } = (params as { bounds: typeof bounds }).bounds;
        return [width, height];
      });

  /** How large the window is to its page, at a scale, on a screen with this much room. */
  type Moment = [width: number, height: number, scale: number, room: [number, number]];

  async function see(page: OpenedPage, [width, height, scale, room]: Moment) {
    Object.assign(bounds, { width, height });
    Object.assign(screen, { width: room[0], height: room[1], scale });
    return page.keepSize();
  }

  const LARGE: [number, number] = [1920, 1080];
  const SMALL: [number, number] = [1280, 720];

  it.each<[string, Moment, Moment, number[] | null]>([
    ['kept its pixels', [1200, 800, 2, LARGE], [2400, 1600, 1, [1366, 768]], [1200, 728]],
    [
      'kept its pixels, which are few now',
      [1200, 800, 1, LARGE],
      [600, 400, 2, LARGE],
      [1200, 800],
    ],
    ['kept those that the screen has', [1200, 800, 2, LARGE], [1920, 1040, 1, LARGE], [1200, 800]],
    [
      'was held up by its old smallest size',
      [1000, 650, 2, LARGE],
      [1800, 1200, 1, LARGE],
      [1000, 650],
    ],
    ['was held up on one side', [1900, 610, 2, LARGE], [1900, 1200, 1, LARGE], [1900, 610]],
    ['got a wrong title bar', [1280, 800, 2, LARGE], [1280, 763, 1, LARGE], [1280, 800]],
    ['got its size back', [1280, 800, 1.5, SMALL], [1281, 801, 1, LARGE], null],
    ['was cut to the screen', [1280, 800, 1, LARGE], [1278, 648, 1.5, SMALL], null],
    // The room is told in the measure of before.
    ['was cut on both sides', [1900, 1000, 1, LARGE], [1278, 648, 1.5, [854, 451]], null],
    ['is as it was there the last time', [900, 600, 1, LARGE], [1278, 648, 1.5, [854, 451]], null],
  ])('that %s', async (_what, before, now, wanted) => {
    const page = createOpenedPage(devTools, { sessionId: '', targetId: '' });
    send.mockClear();
    for (const _time of ['first', 'second']) expect(await see(page, before)).toBeNull();
    expect(changes()).toEqual([]);
    await see(page, now);
    expect(changes()).toEqual(wanted ? [wanted] : []);
  });

  it('has its size back from before it had too little room', async () => {
    const page = createOpenedPage(devTools, { sessionId: '', targetId: '' });
    send.mockClear();
    await see(page, [1280, 800, 1, LARGE]);
    await see(page, [640, 400, 2, [960, 540]]);
    // As it was asked to be, and then at the next look.
    await see(page, [960, 500, 2, [960, 540]]);
    await see(page, [1920, 1000, 1, LARGE]);
    expect(changes()).toEqual([
      [960, 500],
      [1280, 800],
    ]);
  });

  it('gets its page along, which GNOME can leave behind', async () => {
    const page = createOpenedPage(devTools, { sessionId: '', targetId: '' });
    Object.assign(bounds, { width: 1800, height: 1200 });
    const frame = { width: 900, height: 600 };
    send.mockImplementation(async (name, params) => {
      if (name !== 'Browser.setWindowBounds') return { windowId: 1, bounds: { ...bounds } };
      const { bounds: wanted } = params as { bounds: typeof bounds };
      if (wanted.width !== frame.width) Object.assign(bounds, wanted);
      Object.assign(frame, wanted);
      return { windowId: 1, bounds };
    });
    await page.insistOnSize({ width: 900, height: 600 });
    expect(bounds).toEqual({ width: 900, height: 600 });
  });
});
