/// <reference path="./x11.d.ts" />
import x11, { type Done, type XClient, type XEvent } from 'x11';
import type { Remover } from '../desktopShell';
import { createListeners } from '../listeners';

/** A connection to an X server, with the names that the shell uses already resolved. */
export interface XConnection {
  readonly client: XClient;
  readonly root: number;
  readonly atoms: Readonly<Record<AtomName, number>>;
  /** Rejects when the server refuses the request or goes away. */
  ask<Result>(request: (done: Done<Result>) => void): Promise<Result>;
  /** The property's bytes, empty when the window has no such property or is gone. */
  readBytes(window: number, name: AtomName): Promise<Buffer>;
  readNumbers(window: number, name: AtomName): Promise<number[]>;
  writeNumbers(window: number, name: AtomName, type: AtomName, values: readonly number[]): void;
  writeText(window: number, name: AtomName, text: string): void;
  onEvent(listener: (event: XEvent) => void): Remover;
  /** The server went away; not called after `close`. */
  onLost(listener: () => void): Remover;
  close(): void;
}

const ATOM_NAMES = [
  'ATOM',
  'CARDINAL',
  'UTF8_STRING',
  'WM_CHANGE_STATE',
  'WM_HINTS',
  'WM_NAME',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_STATE',
  '_GTK_APPLICATION_ID',
  '_GTK_APPLICATION_OBJECT_PATH',
  '_GTK_UNIQUE_BUS_NAME',
  '_MUTTER_NEEDS_FRAME',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST_STACKING',
  '_NET_MOVERESIZE_WINDOW',
  '_NET_WM_ICON',
  '_NET_WM_NAME',
  '_NET_WM_STATE',
  '_NET_WM_STATE_HIDDEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WM_WINDOW_TYPE_DESKTOP',
  '_NET_WM_WINDOW_TYPE_DOCK',
  '_TAVIO_TIME',
] as const;

export type AtomName = (typeof ATOM_NAMES)[number];

export async function connectToDisplay(display: string): Promise<XConnection> {
  const { client, root } = await openClient(display);
  const pending = new Set<(reason: Error) => void>();
  const listeners = createListeners<{ event: (event: XEvent) => void; lost: () => void }>();
  let isOpen = true;

  client.on('event', (event: XEvent) => listeners.fire('event', event));
  client.stream.once('close', () => {
    const wasOpen = isOpen;
    isOpen = false;
    for (const reject of pending) reject(new Error('The display is gone'));
    pending.clear();
    if (wasOpen) listeners.fire('lost');
  });

  function ask<Result>(request: (done: Done<Result>) => void): Promise<Result> {
    return new Promise((resolve, reject) => {
      if (!isOpen) {
        reject(new Error('The display is gone'));
        return;
      }
      pending.add(reject);
      request((error, result) => {
        pending.delete(reject);
        if (error) reject(error);
        else resolve(result);
        return true;
      });
    });
  }

  async function readBytes(window: number, name: AtomName): Promise<Buffer> {
    try {
      const property = await ask<{ data: Buffer }>((done) =>
        client.GetProperty(0, window, atoms[name], 0, 0, LONGEST_PROPERTY, done),
      );
      return property.data;
    } catch {
      return Buffer.alloc(0); // the window can go at any time
    }
  }

  const numbers = await Promise.all(
    ATOM_NAMES.map((name) => ask<number>((done) => client.InternAtom(false, name, done))),
  );
  const atoms = Object.fromEntries(
    ATOM_NAMES.map((name, index) => [name, numbers[index]]),
  ) as Record<AtomName, number>;

  return {
    client,
    root,
    atoms,
    ask,
    readBytes,
    async readNumbers(window, name) {
      const bytes = await readBytes(window, name);
      return Array.from({ length: bytes.length >> 2 }, (_, index) => bytes.readUInt32LE(index * 4));
    },
    writeNumbers(window, name, type, values) {
      client.ChangeProperty(0, window, atoms[name], atoms[type], 32, values);
    },
    writeText(window, name, text) {
      client.ChangeProperty(0, window, atoms[name], atoms.UTF8_STRING, 8, Buffer.from(text));
    },
    onEvent: (listener) => listeners.on('event', listener),
    onLost: (listener) => listeners.on('lost', listener),
    close() {
      isOpen = false;
      client.terminate();
    },
  };
}

/** In units of four bytes; the icons of some windows fill several MB. */
const LONGEST_PROPERTY = 4 << 20;

function openClient(display: string): Promise<{ client: XClient; root: number }> {
  return new Promise((resolve, reject) => {
    const client = x11.createClient({ display, shm: false }, (error, opened) => {
      const root = opened?.screen[0]?.root;
      if (error || root === undefined) {
        reject(error ?? new Error('The display has no screen'));
        return;
      }
      // Each server gives the names numbers of its own, but the library keeps one list of them for all.
      opened.client.atoms = { ...opened.client.atoms };
      resolve({ client: opened.client, root });
    });
    // Requests about a window that has just gone fail as a matter of course.
    client.on('error', () => {});
  });
}
