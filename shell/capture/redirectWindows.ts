import type { CompositeExtension } from 'x11';
import type { Remover } from '../desktopShell';
import type { XConnection } from '../x11';

/** Lets windows paint what others cover, which is black in a picture otherwise. */
export async function redirectWindows(
  x: XConnection,
  windows: readonly number[],
): Promise<Remover> {
  const AUTOMATIC = 0;
  try {
    const composite = await x.ask<CompositeExtension>((done) =>
      x.client.require('composite', done),
    );
    for (const window of windows) composite.RedirectWindow(window, AUTOMATIC);
    return () => {
      for (const window of windows) composite.UnredirectWindow(window);
    };
  } catch {
    return () => {};
  }
}
