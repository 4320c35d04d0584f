import type { Bounds, DevTools, DevToolsSession } from './devTools';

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
  place(size: { width: number; height: number }): Promise<unknown>;
}

export function createOpenedPage(
  devTools: DevTools,
  { sessionId, targetId }: { sessionId: string; targetId: string },
): OpenedPage {
  const session = devTools.session(sessionId);
  return {
    targetId,
    session,
    devTools,
    openDevTools: () => devTools.send('Target.openDevTools', { targetId }),
    closeNow() {
      devTools.send('Target.closeTarget', { targetId }).catch(() => {});
    },
    async place(size) {
      const [{ windowId }, { result }] = await Promise.all([
        devTools.send('Browser.getWindowForTarget', { targetId }),
        session.send('Runtime.evaluate', { expression: SCREEN_AREA, returnByValue: true }),
      ]);
      const bounds = placeInMiddle(result.value as Required<Bounds>, size);
      await devTools.send('Browser.setWindowBounds', { windowId, bounds });
    },
  };
}

/** The part of the screen that panels leave free. */
const SCREEN_AREA = `({
  left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight,
})`;

/** The desktop draws a title bar above the window, which the engine doesn't count. */
const TITLE_BAR_HEIGHT = 40;

export function placeInMiddle(
  screen: Required<Bounds>,
  size: { width: number; height: number },
): Required<Bounds> {
  const width = Math.min(size.width, screen.width);
  const height = Math.min(size.height, screen.height - TITLE_BAR_HEIGHT);
  return {
    left: screen.left + Math.round((screen.width - width) / 2),
    top: screen.top + Math.round((screen.height - TITLE_BAR_HEIGHT - height) / 2),
    width,
    height,
  };
}
