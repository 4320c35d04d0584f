import type { WebSocket } from 'ws';
import x11, { type XEvent } from 'x11';
import type { Remover } from '../desktopShell';
import type { XConnection } from '../x11';
import { type Grabber, startGrabber } from './grabber';
import { redirectWindows } from './redirectWindows';
import { type CaptureTarget, readScreens, type ScreenArea } from './target';

/** A window that is being resized changes many times a second. */
const SETTLED_AFTER_MS = 120;
/** Grabbing fails when the window changes at that very moment, but not time after time. */
const MOST_FAILURES = 3;

/**
 * Sends what the target shows until the target or the socket is gone. While a window is minimised or
 * hidden nothing comes; after a change of its size the pictures go on in the new one.
 */
export async function streamTarget(
  x: XConnection,
  display: string,
  target: CaptureTarget,
  socket: WebSocket,
): Promise<void> {
  const endRedirection =
    target.kind === 'window' ? await redirectWindows(x, [target.window]) : () => {};
  let grabber: Grabber | undefined;
  let nextStart: NodeJS.Timeout | undefined;
  let size = '';
  let failures = 0;
  let isOver = false;

  const watched = target.kind === 'window' ? target.window : x.root;
  x.client.ChangeWindowAttributes(watched, { eventMask: x11.eventMask.StructureNotify });
  const removers: Remover[] = [endRedirection, x.onEvent(follow), x.onLost(end)];
  socket.once('close', end);
  if (socket.readyState === socket.CLOSED) end();
  else await start();

  function follow(event: XEvent): void {
    if (event.wid !== watched) return;
    switch (event.name) {
      case 'ConfigureNotify':
        if (toSize(event) !== size) startSoon();
        break;
      case 'MapNotify':
        startSoon();
        break;
      case 'UnmapNotify':
        stop();
        break;
      case 'DestroyNotify':
        end();
        break;
    }
  }

  async function start(): Promise<void> {
    const view = await readView(x, target);
    if (isOver) return;
    if (!view) {
      end();
      return;
    }
    stop();
    size = toSize(view);
    if (view.isSeen) grabber = startGrabber(display, view.place, socket, recover);
  }

  function startSoon(): void {
    clearTimeout(nextStart);
    nextStart = setTimeout(start, SETTLED_AFTER_MS);
  }

  function stop(): void {
    clearTimeout(nextStart);
    grabber?.stop();
    grabber = undefined;
  }

  function recover(failure: { reason: string; hadPictures: boolean }): void {
    failures = failure.hadPictures ? 1 : failures + 1;
    if (failures < MOST_FAILURES) {
      startSoon();
    } else {
      console.error(`[CAPTURE] The screen sharing ended: ${failure.reason}`);
      end();
    }
  }

  function end(): void {
    if (isOver) return;
    isOver = true;
    stop();
    for (const remove of removers) remove();
    socket.close();
  }
}

interface View {
  place: number | ScreenArea;
  width: number;
  height: number;
  isSeen: boolean;
}

/** Null when the target is gone. */
async function readView(x: XConnection, target: CaptureTarget): Promise<View | null> {
  try {
    if (target.kind === 'screen') {
      const screen = (await readScreens(x)).find(({ crtc }) => crtc === target.crtc);
      return screen ? { place: screen.area, ...screen.area, isSeen: true } : null;
    }
    const { window } = target;
    const [{ width, height }, { mapState }] = await Promise.all([
      x.ask<{ width: number; height: number }>((done) => x.client.GetGeometry(window, done)),
      x.ask<{ mapState: number }>((done) => x.client.GetWindowAttributes(window, done)),
    ]);
    return { place: window, width, height, isSeen: mapState === VIEWABLE };
  } catch {
    return null;
  }
}

const VIEWABLE = 2;

function toSize({ width, height }: { width: number; height: number }): string {
  return `${width}x${height}`;
}
