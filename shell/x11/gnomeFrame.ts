import { setTimeout as pause } from 'node:timers/promises';
import type { XConnection } from './connection';

const LONGEST_FRAMING_MS = 1000;
const NEXT_LOOK_MS = 50;
const DROPPED_AFTER_MS = 300;

/**
 * GNOME has the frame made by another program, and shows the window once that is there. A window that was
 * taken back meanwhile never gets one, until it comes anew. False at once on other desktops.
 */
export async function lacksFrame(x: XConnection, window: number): Promise<boolean> {
  const giveUpAtMs = performance.now() + LONGEST_FRAMING_MS;
  try {
    while (performance.now() < giveUpAtMs) {
      const [isAwaited] = await x.readNumbers(window, '_MUTTER_NEEDS_FRAME');
      if (!isAwaited) return false;
      const { parent } = await x.ask<{ parent: number }>((done) =>
        x.client.QueryTree(window, done),
      );
      if (parent !== x.root) return false;
      await pause(NEXT_LOOK_MS);
    }
    return true;
  } catch {
    return false; // it has just gone
  }
}

/** After a window was taken back: the other program drops what it has begun, and needs a moment for that. */
export async function forgetFrame(x: XConnection, window: number): Promise<void> {
  const [isAwaited] = await x.readNumbers(window, '_MUTTER_NEEDS_FRAME');
  if (!isAwaited) return;
  x.client.DeleteProperty(window, x.atoms._MUTTER_NEEDS_FRAME);
  await pause(DROPPED_AFTER_MS);
}
