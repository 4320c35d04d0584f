import { expect, it, vi } from 'vitest';
import type { DevTools } from './devTools';
import { createOpenedPage } from './openedPage';

const MAIN_WINDOW = { width: 1280, height: 800 };
const SMALLEST = { width: 900, height: 600 };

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

it('keeps the size of a window that has another scale than the last time, as far as there is room', async () => {
  const screen = { left: 0, top: 0, width: 1920, height: 1080, scale: 2 };
  const bounds = { width: 1200, height: 800 };
  const send = vi.fn(async (name: string, _params?: object) =>
    name === 'Runtime.evaluate' ? { result: { value: screen } } : { windowId: 1, bounds },
  );
  const devTools = { send, session: () => ({ send }) } as unknown as DevTools;
  const page = createOpenedPage(devTools, { sessionId: '', targetId: '' });
  const changes = () => send.mock.calls.filter(([name]) => name === 'Browser.setWindowBounds');
  for (const _time of ['first', 'second']) await page.keepSize();
  expect(changes()).toEqual([]);

  // Of the same pixels each is larger to the page by now.
  Object.assign(screen, { width: 1366, height: 768, scale: 1 });
  Object.assign(bounds, { width: 2400, height: 1600 });
  await page.keepSize();
  expect(changes()).toMatchObject([
    ['Browser.setWindowBounds', { bounds: { width: 1200, height: 728 } }],
  ]);
});
