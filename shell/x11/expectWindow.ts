import { readFileSync } from 'node:fs';
import type { ResourceExtension, XEvent } from 'x11';
import type { XConnection } from './connection';
import { markHidden, type NativeWindow, watchNativeWindow, withdraw } from './nativeWindow';

export interface ExpectedWindow {
  /** Process id of the running engine, also where a second start hands the window over to it. */
  enginePid: number;
  hidden: boolean;
  signal?: AbortSignal;
}

type Creation = Extract<XEvent, { name: 'CreateNotify' }>;

/** Resolves with the next window that the engine opens. */
export function expectWindow(x: XConnection, expected: ExpectedWindow): Promise<NativeWindow> {
  return new Promise((resolve, reject) => {
    let isFound = false;
    const removers = [x.onEvent(consider), x.onLost(() => fail(new Error('The display is gone')))];
    const abort = () => fail(expected.signal?.reason);
    expected.signal?.addEventListener('abort', abort, { once: true });
    if (expected.signal?.aborted) abort();

    async function consider(event: XEvent): Promise<void> {
      if (event.name !== 'CreateNotify' || !looksLikeAppWindow(event)) return;
      // The engine shows it some 80 ms later: time enough to ask whose it is.
      if (!isOfProcess(await ownerOf(x, event.wid), expected.enginePid) || isFound) return;
      isFound = true;
      stop();
      const window = watchNativeWindow(x, event.wid);
      await (expected.hidden ? keepFromScreen(x, window, event) : shown(window));
      if (window.isDestroyed) reject(new Error('The window closed while it opened'));
      else resolve(window);
    }

    function stop(): void {
      for (const remove of removers) remove();
      expected.signal?.removeEventListener('abort', abort);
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
async function keepFromScreen(x: XConnection, window: NativeWindow, place: Creation) {
  const { id } = window;
  const { client } = x;
  client.ChangeWindowAttributes(id, { overrideRedirect: 1 });
  client.ConfigureWindow(id, { x: FAR_AWAY, y: FAR_AWAY });
  await mapped(x, window);
  withdraw(x, id);
  client.ChangeWindowAttributes(id, { overrideRedirect: 0 });
  client.ConfigureWindow(id, { x: place.x, y: place.y });
  markHidden(x, id);
}

function mapped(x: XConnection, window: NativeWindow): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      for (const remove of removers) remove();
      resolve();
    };
    const removers = [
      x.onEvent((event) => {
        if (event.name === 'MapNotify' && event.wid === window.id) done();
      }),
      window.on('destroyed', done),
    ];
  });
}

function shown(window: NativeWindow): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      for (const remove of removers) remove();
      resolve();
    };
    const removers = [window.on('show', done), window.on('destroyed', done)];
  });
}

/** Process id of the program that created the window, unless it runs on another computer. */
async function ownerOf(x: XConnection, window: number): Promise<number | undefined> {
  const PROCESS_ID = 2;
  try {
    const extension = await x.ask<ResourceExtension>((done) => x.client.require('res', done));
    const owners = await x.ask<{ value: number[] }[]>((done) =>
      extension.QueryClientIds([{ client: window, mask: PROCESS_ID }], done),
    );
    return owners[0]?.value[0];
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
