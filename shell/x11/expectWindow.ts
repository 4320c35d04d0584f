import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { ResourceExtension, XEvent } from 'x11';
import type { AtomName, XConnection } from './connection';
import { forgetFrame } from './gnomeFrame';
import { markHidden, type NativeWindow, watchNativeWindow, withdraw } from './nativeWindow';
import { readWindowState } from './windowState';

export interface ExpectedWindow {
  /** Process id of the running engine, also where a second start hands the window over to it. */
  enginePid: number;
  hidden: boolean;
  signal?: AbortSignal;
}

/** Texts at each window that tell the desktop whose it is. */
export type WindowMarks = Partial<Record<AtomName, string>>;

type Creation = Extract<XEvent, { name: 'CreateNotify' }>;

/** The window went before it was there, by no fault of its own: it can be opened again. */
export class WindowLost extends Error {}

/** Resolves with the next window that the engine opens. */
export function expectWindow(
  x: XConnection,
  expected: ExpectedWindow,
  marks: WindowMarks = {},
): Promise<NativeWindow> {
  const { enginePid, hidden, signal } = expected;
  return new Promise((resolve, reject) => {
    let isFound = false;
    const removeListener = x.onEvent(consider);
    const removeLost = x.onLost(() => fail(new Error('The display is gone')));
    const abort = () => fail(signal?.reason);
    signal?.addEventListener('abort', abort);
    if (signal?.aborted) abort();

    async function consider(event: XEvent): Promise<void> {
      if (event.name !== 'CreateNotify' || !looksLikeAppWindow(event)) return;
      // The engine shows it some 80 ms later: time enough to ask whose it is.
      if (!isOfProcess(await ownerOf(x, event.wid), enginePid) || isFound) return;
      isFound = true;
      // Some desktops read them only once, when it shows.
      for (const [name, text] of Object.entries(marks))
        x.writeText(event.wid, name as AtomName, text);
      const { window, opened, beginEvents } = watchNativeWindow(x, event.wid);
      await (hidden ? keepFromScreen(x, event) : opened());
      if (window.isDestroyed) fail(new WindowLost('The window closed while it opened'));
      stop();
      resolve(window);
      setImmediate(beginEvents);
    }

    function stop(): void {
      removeListener();
      removeLost();
      signal?.removeEventListener('abort', abort);
    }

    function fail(reason: unknown): void {
      stop();
      reject(reason);
    }
  });
}

/** The engine also creates tiny windows for its own purposes, and menus. */
function looksLikeAppWindow(event: Creation): boolean {
  return event.width > 50 && !event.overrideRedirect;
}

const FAR_AWAY = -9000;

/**
 * Lets the engine show the window where nobody sees it, and without the window manager, which would
 * list it. Then it is as if it had been hidden.
 */
async function keepFromScreen(x: XConnection, { wid: id, x: left, y: top }: Creation) {
  const { client } = x;
  client.ChangeWindowAttributes(id, { overrideRedirect: 1 });
  client.ConfigureWindow(id, { x: FAR_AWAY, y: FAR_AWAY });
  await mapped(x, id);
  withdraw(x, id);
  client.ChangeWindowAttributes(id, { overrideRedirect: 0 });
  client.ConfigureWindow(id, { x: left, y: top });
  await released(x, id);
  await forgetFrame(x, id);
  markHidden(x, id);
}

/** Resolves too when the window is gone. */
function mapped(x: XConnection, window: number): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(limit);
      for (const remove of removers) remove();
      resolve();
    };
    const removers = [
      x.onEvent(({ name, wid }) => {
        if (wid === window && (name === 'MapNotify' || name === 'DestroyNotify')) done();
      }),
      x.onLost(done),
    ];
    // The window manager may have been asked to show it, and have found that it no longer should.
    const limit = setTimeout(() => x.client.MapWindow(window), MAPPING_PATIENCE_MS);
    // Where this process was busy, the engine was faster.
    x.ask<{ mapState: number }>((reply) => x.client.GetWindowAttributes(window, reply)).then(
      ({ mapState }) => mapState > 0 && done(),
      done,
    );
  });
}

const MAPPING_PATIENCE_MS = 2000;

/** A window manager that had already taken the window needs a moment to let go of it. */
async function released(x: XConnection, window: number): Promise<void> {
  for (let tries = 0; tries < 100; tries++) {
    if ((await readWindowState(x, window)).phase === 'hidden') return;
    await pause(10);
  }
}

/** Process id of the program that created the window, unless it runs on another computer. */
async function ownerOf(x: XConnection, window: number): Promise<number | undefined> {
  const PROCESS_ID = 2;
  try {
    const extension = await x.ask<ResourceExtension>((done) => x.client.require('res', done));
    const owners = await x.ask<{ value: number[] }[]>((done) =>
      extension.QueryClientIds([{ client: window, mask: PROCESS_ID }], done),
    );
    return owners[0]?.value[0] || undefined;
  } catch {
    return undefined;
  }
}

/** Some engines are started by a script that stays their parent. An unknown process counts as the engine. */
function isOfProcess(pid: number | undefined, ancestor: number): boolean {
  for (let current = pid; current !== ancestor; ) {
    if (!current) return pid === undefined;
    current = parentOf(current);
  }
  return true;
}

function parentOf(pid: number): number | undefined {
  try {
    // The program's name comes first, in brackets, and may hold anything.
    const afterName = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1);
    return Number(afterName?.split(' ')[1]);
  } catch {
    return undefined;
  }
}
