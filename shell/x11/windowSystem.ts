import { setTimeout as pause } from 'node:timers/promises';
import x11 from 'x11';
import type { Remover } from '../desktopShell';
import { connectToDisplay, type XConnection } from './connection';
import { type ExpectedWindow, expectWindow, type WindowMarks } from './expectWindow';
import type { NativeWindow } from './nativeWindow';
import { startVirtualDisplay, type VirtualDisplay } from './virtualDisplay';

const MANAGER_START_LIMIT_MS = 10_000;
const TRIAL_MS = 200;

/** The X display that this process has its windows on, seen from outside the engine. */
export interface WindowSystem {
  /** What the engine needs as its environment variable `DISPLAY`. */
  readonly display: string;
  /** Nobody sees it. */
  readonly isVirtual: boolean;
  /**
   * Resolves with the next window that the engine opens, about when it is on the screen. Call this in
   * the same turn as the engine is told to open it, and for one window at a time. A `hidden` one is
   * caught before it can be seen, and never shows until `show()`.
   * Whoever listens to it right then still hears its first `show` and `focus`.
   * Rejects when the signal aborts and when the display is gone; it has no time limit of its own.
   */
  expectWindow(expected: ExpectedWindow): Promise<NativeWindow>;
  /** The display went away under the process, as at the end of the desktop session. */
  onLost(listener: () => void): Remover;
  /** Lets go of the display; a virtual one ends. */
  close(): Promise<void>;
}

/**
 * Uses the display of that name, or a virtual one where it is asked for, or allowed and there is no other.
 * Without either there can be no windows: the answer is null, and a line in the log says what is missing.
 */
export async function createWindowSystem(options: {
  display: string | undefined;
  virtual: 'always' | 'if-needed' | 'never';
  /** Asked anew for each window. */
  marks?: () => WindowMarks;
}): Promise<WindowSystem | null> {
  const { display, marks } = options;
  if (display && options.virtual !== 'always') {
    try {
      return await serveWindows(await connectToDisplay(display), { display, marks });
    } catch {
      console.warn(`[DISPLAY] The display ${display} can't be reached`);
    }
  }
  // Nobody would see the windows there, nor any that a later start calls forward.
  if (options.virtual === 'never') return null;
  try {
    const system = await openVirtualDisplay();
    const reason = options.virtual === 'always' ? 'As asked' : 'There is no display';
    console.log(`[DISPLAY] ${reason}: the windows open on a virtual one, ${system.display}`);
    return system;
  } catch (error) {
    console.error(`[DISPLAY] There is no display for the windows: ${(error as Error).message}`);
    return null;
  }
}

async function openVirtualDisplay(): Promise<WindowSystem> {
  const virtual = await startVirtualDisplay();
  try {
    const x = await connectToDisplay(virtual.name);
    keepToOneself(x);
    await managerReady(x);
    return await serveWindows(x, { display: virtual.name, virtual });
  } catch (error) {
    await virtual.close();
    throw error;
  }
}

async function serveWindows(
  x: XConnection,
  served: { display: string; virtual?: VirtualDisplay; marks?: () => WindowMarks },
): Promise<WindowSystem> {
  const { display, virtual, marks } = served;
  x.client.ChangeWindowAttributes(x.root, { eventMask: x11.eventMask.SubstructureNotify });
  // With the answer it is sure that the next window is heard of.
  await x.ask((done) => x.client.GetInputFocus(done));
  return {
    display,
    isVirtual: virtual !== undefined,
    expectWindow: (expected) => expectWindow(x, expected, marks?.()),
    onLost: (listener) => x.onLost(listener),
    async close() {
      x.close();
      await virtual?.close();
    },
  };
}

/** Until then any account of this computer could look at the windows and type into them. */
function keepToOneself({ client }: XConnection): void {
  const INSERT = 0;
  const DELETE = 1;
  const BY_MEANING = 5;
  const EVERYONE_HERE = 252;
  client.ChangeHosts(INSERT, BY_MEANING, Buffer.from(`localuser\0#${process.getuid?.()}`));
  client.ChangeHosts(DELETE, EVERYONE_HERE, Buffer.alloc(0));
}

/**
 * A window that opens while the window manager starts may be forgotten for good, and never show. So some
 * of our own try, until one of them is taken care of.
 */
async function managerReady(x: XConnection): Promise<void> {
  const deadline = performance.now() + MANAGER_START_LIMIT_MS;
  while (!(await tryWindow(x))) {
    if (performance.now() > deadline) throw new Error('openbox does not start');
  }
}

async function tryWindow(x: XConnection): Promise<boolean> {
  const { client } = x;
  const trial = client.AllocID();
  client.CreateWindow(trial, x.root, 0, 0, 1, 1, 0, 0, 0, 0, {});
  client.MapWindow(trial);
  const deadline = performance.now() + TRIAL_MS;
  let isManaged = false;
  while (!isManaged && performance.now() < deadline) {
    await pause(10);
    isManaged = (await x.readNumbers(trial, 'WM_STATE')).length > 0;
  }
  client.DestroyWindow(trial);
  return isManaged;
}
