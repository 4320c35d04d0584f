import type { ShellWindow } from '../../shell/desktopShell';

/**
 * The place of the one window of a kind, and the record that its page fetches.
 *
 * A window leaves its place when it begins to close, not when it is gone: what asks for a window of
 * this kind in between gets a new one, and the late end of the old one does not touch it.
 */
export interface WindowSlot<Data> {
  /** The window that is open and not already closing. */
  window(): ShellWindow | null;
  data: Data | null;
  /** For a page. One that has loaded anew, after a crash, say, comes back into the middle of it all. */
  fetchData(page: ShellWindow): (Data & { isReturn?: true }) | null;
  /** `onClosed` tells of the window's end, unless a successor has the place by then. */
  fill(window: ShellWindow, onClosed: () => void): void;
  /** Gives the place free and hands out the window that had it. */
  release(): ShellWindow | null;
  /** Resolves when the window is gone. */
  close(): Promise<void>;
}

export function createWindowSlot<Data>(): WindowSlot<Data> {
  let holder: ShellWindow | null = null;
  let hasFetched = false;
  let isReturn = false;

  const slot: WindowSlot<Data> = {
    data: null,
    window: () => holder,
    fetchData(page) {
      if (page === holder) hasFetched = true;
      return slot.data && { ...slot.data, ...(isReturn && { isReturn }) };
    },
    fill(window, onClosed) {
      holder = window;
      hasFetched = false;
      isReturn = false;
      window.on('start-loading', () => {
        if (holder === window) isReturn ||= hasFetched;
      });
      const leave = () => {
        if (holder === window) slot.release();
      };
      window.on('close', leave);
      window.on('closed', () => {
        leave();
        if (holder === null) onClosed();
      });
    },
    release() {
      const window = holder;
      holder = null;
      slot.data = null;
      return window;
    },
    async close() {
      await slot.release()?.close();
    },
  };
  return slot;
}
