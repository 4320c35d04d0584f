import type { Bounds, DevTools, DevToolsSession } from './devTools';

export interface Size {
  width: number;
  height: number;
}

/** The page that the engine has opened for a window. */
export interface OpenedPage {
  /** Also the id of the page's main frame. */
  targetId: string;
  session: DevToolsSession;
  devTools: DevTools;
  openDevTools(): Promise<unknown>;
  /** Closes it without asking the page. */
  closeNow(): void;
  /** Gives the window its size, in the middle of the screen. */
  place(size: Size): Promise<unknown>;
  /**
   * After another scale was chosen for the screen, or the monitor unplugged that had it: the window is as large
   * to the person as before, as far as there is room. Does nothing at the first time, or at the same scale.
   */
  keepSize(): Promise<unknown>;
  /** The size in pixels of the display, of which a page's pixel has several on a fine screen. */
  onDisplay(size: Size): Promise<Size>;
}

export function createOpenedPage(
  devTools: DevTools,
  { sessionId, targetId }: { sessionId: string; targetId: string },
): OpenedPage {
  const session = devTools.session(sessionId);

  async function readScreen(): Promise<Required<Bounds> & { scale: number }> {
    const { result } = await session.send('Runtime.evaluate', {
      expression: SCREEN,
      returnByValue: true,
    });
    return result.value as Required<Bounds> & { scale: number };
  }

  let knownScale: number | undefined;

  return {
    targetId,
    session,
    devTools,
    openDevTools: () => devTools.send('Target.openDevTools', { targetId }),
    closeNow() {
      devTools.send('Target.closeTarget', { targetId }).catch(() => {});
    },
    async place(size) {
      const [{ windowId }, screen] = await Promise.all([
        devTools.send('Browser.getWindowForTarget', { targetId }),
        readScreen(),
      ]);
      const bounds = placeInMiddle(screen, size);
      await devTools.send('Browser.setWindowBounds', { windowId, bounds });
    },
    async keepSize() {
      const [{ windowId, bounds }, screen] = await Promise.all([
        devTools.send('Browser.getWindowForTarget', { targetId }),
        readScreen(),
      ]);
      const measure = screen.scale / (knownScale ?? screen.scale);
      knownScale = screen.scale;
      if (measure === 1) return;
      const size = {
        width: Math.round(bounds.width * measure),
        height: Math.round(bounds.height * measure),
      };
      await devTools.send('Browser.setWindowBounds', {
        windowId,
        bounds: placeInMiddle(screen, size),
      });
    },
    async onDisplay(size) {
      const screen = await readScreen();
      const { width, height } = placeInMiddle(screen, size);
      return {
        width: Math.round(width * screen.scale),
        height: Math.round(height * screen.scale),
      };
    },
  };
}

/** The part of the screen that panels leave free. */
const SCREEN = `({
  left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight,
  scale: devicePixelRatio,
})`;

/** The desktop draws a title bar above the window, which the engine doesn't count. */
const TITLE_BAR_HEIGHT = 40;

function placeInMiddle(screen: Required<Bounds>, size: Size): Required<Bounds> {
  const width = Math.min(size.width, screen.width);
  const space = screen.height - TITLE_BAR_HEIGHT;
  const height = Math.min(size.height, space);
  return {
    left: screen.left + Math.round((screen.width - width) / 2),
    top: screen.top + TITLE_BAR_HEIGHT + Math.round((space - height) / 2),
    width,
    height,
  };
}
