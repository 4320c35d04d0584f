import { setTimeout as pause } from 'node:timers/promises';
import type { XPointer } from 'x11';
import type { XConnection } from './connection';

const LEFT_BUTTON = 1 << 8;
const STEP_MS = 10;

/**
 * Moves the window with the mouse while its left button is down. The window manager could do it, but not
 * here: the engine holds the mouse from the press on, and only the engine could let go of it.
 */
export async function followPointer(
  x: XConnection,
  window: number,
  mayMove: () => boolean,
): Promise<void> {
  try {
    const start = await pointer(x);
    const place = await x.ask<{ destX: number; destY: number }>((done) =>
      x.client.TranslateCoordinates(window, x.root, 0, 0, done),
    );
    let last = start;
    for (let now = start; now.keyMask & LEFT_BUTTON && mayMove(); now = await pointer(x)) {
      if (now.rootX !== last.rootX || now.rootY !== last.rootY) {
        const left = place.destX + now.rootX - start.rootX;
        const top = place.destY + now.rootY - start.rootY;
        moveTo(x, window, left, top);
        last = now;
      }
      await pause(STEP_MS);
    }
  } catch {
    // the window or the display is gone
  }
}

function pointer(x: XConnection): Promise<XPointer> {
  return x.ask<XPointer>((done) => x.client.QueryPointer(x.root, done));
}

/** Places the page itself, whatever frame the window manager has drawn around it. */
function moveTo(x: XConnection, window: number, left: number, top: number): void {
  const PAGE_STAYS_IN_PLACE = 10;
  const HAS_LEFT = 1 << 8;
  const HAS_TOP = 1 << 9;
  const BY_THE_PERSON = 2 << 12;
  const how = PAGE_STAYS_IN_PLACE | HAS_LEFT | HAS_TOP | BY_THE_PERSON;
  x.client.SendClientMessage(x.root, window, x.atoms._NET_MOVERESIZE_WINDOW, 32, [
    how,
    left,
    top,
    0,
    0,
  ]);
}
