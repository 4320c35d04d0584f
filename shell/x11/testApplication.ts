import { connectToDisplay, type XConnection } from './connection';

/** A program with plain windows of one colour and an icon of the same, for tests. Its process is the test's own. */
export interface TestApplication {
  readonly x: XConnection;
  openWindow(options: { title: string; colour: number; left?: number; top?: number }): number;
  end(): void;
}

export const TEST_WINDOW = { width: 400, height: 300 };

export async function startTestApplication(display: string): Promise<TestApplication> {
  const x = await connectToDisplay(display);
  const { client, root } = x;
  return {
    x,
    openWindow({ title, colour, left = 100, top = 100 }) {
      const window = client.AllocID();
      const { width, height } = TEST_WINDOW;
      client.CreateWindow(window, root, left, top, width, height, 0, 0, 0, 0, {
        backgroundPixel: colour,
      });
      // Without it the window manager chooses a place itself.
      const isPlaced = 1;
      const hints = [isPlaced, left, top, ...Array(15).fill(0)];
      x.writeNumbers(window, 'WM_NORMAL_HINTS', 'WM_SIZE_HINTS', hints);
      const icon = Array.from({ length: 32 * 32 }, () => (0xff000000 | colour) >>> 0);
      x.writeNumbers(window, '_NET_WM_ICON', 'CARDINAL', [32, 32, ...icon]);
      x.writeText(window, '_NET_WM_NAME', title);
      // An engine has things to do between creating a window and showing it.
      setTimeout(() => client.MapWindow(window), 30);
      return window;
    },
    end: () => x.close(),
  };
}
