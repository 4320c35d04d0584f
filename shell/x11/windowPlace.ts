import { setTimeout as pause } from 'node:timers/promises';
import type { XConnection } from './connection';
import { withPlaceOfContent, writeSizeHints } from './sizeHints';

/** Of a window's content: what becomes of its frame's place while it is hidden differs between managers. */
export interface Place {
  x: number;
  y: number;
}

/** A window manager can move the window once more after showing it. */
const PLACED_AFTER_MS = 100;
const MOST_PLACINGS = 4;
/** In pixels of the display, of which a fine screen has several for each of a desktop's. */
const HIGHEST_TITLE_BAR = 150;

export async function readPlace(x: XConnection, window: number): Promise<Place | null> {
  try {
    const { destX, destY } = await x.ask<{ destX: number; destY: number }>((done) =>
      x.client.TranslateCoordinates(window, x.root, 0, 0, done),
    );
    return { x: destX, y: destY };
  } catch {
    return null; // it has just gone
  }
}

/**
 * GNOME may put the frame where the content was, so that the window comes back lower by its title bar. One that
 * is elsewhere stays there: its place may have gone with a monitor.
 */
export async function insistOnPlace(
  x: XConnection,
  window: number,
  place: Place,
  isFree: () => boolean,
): Promise<void> {
  let hints: Buffer | undefined;
  for (let tries = 0; isFree() && tries < MOST_PLACINGS; tries += 1) {
    await pause(PLACED_AFTER_MS);
    const now = await readPlace(x, window);
    if (now?.x !== place.x || now.y <= place.y || now.y > place.y + HIGHEST_TITLE_BAR) break;
    hints ??= await x.readBytes(window, 'WM_NORMAL_HINTS');
    writeSizeHints(x, window, withPlaceOfContent(hints));
    x.client.ConfigureWindow(window, place);
  }
  if (hints) writeSizeHints(x, window, hints);
}
