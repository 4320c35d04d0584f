import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import x11, { type XTestExtension } from 'x11';
import { connectToDisplay, type XConnection } from './connection';
import type { NativeWindow, NativeWindowEvents } from './nativeWindow';
import { startTestApplication, type TestApplication } from './testApplication';
import { createWindowSystem, type WindowSystem } from './windowSystem';

/** The test application is a part of this process, which so takes the engine's place. */
const enginePid = process.pid;

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
});

describe('the windows of the engine', () => {
  let system: WindowSystem;
  let application: TestApplication;

  beforeAll(async () => {
    const created = await createWindowSystem({ display: undefined, virtual: 'always' });
    if (!created) throw new Error('The virtual display did not start');
    system = created;
    application = await startTestApplication(system.display);
  });

  afterAll(async () => {
    application.end();
    await system.close();
  });

  async function open({ hidden }: { hidden: boolean }): Promise<NativeWindow> {
    const opened = system.expectWindow({ enginePid, hidden });
    application.openWindow({ title: 'Tavio', colour: 0xff0000 });
    return opened;
  }

  /** In the list that panels show, and drawn. */
  async function isOnScreen({ id }: NativeWindow): Promise<boolean> {
    const { x } = application;
    const listed = await x.readNumbers(x.root, '_NET_CLIENT_LIST_STACKING');
    const { mapState } = await x.ask<{ mapState: number }>((done) =>
      x.client.GetWindowAttributes(id, done),
    );
    return listed.includes(id) && mapState === 2;
  }

  async function place({ id }: NativeWindow): Promise<{ left: number; top: number }> {
    const { x } = application;
    const { destX, destY } = await x.ask<{ destX: number; destY: number }>((done) =>
      x.client.TranslateCoordinates(id, x.root, 0, 0, done),
    );
    return { left: destX, top: destY };
  }

  /** What the window manager is asked to do with the window. */
  function recordRequests(window: NativeWindow, type: keyof XConnection['atoms']): number[][] {
    const { x } = application;
    const requests: number[][] = [];
    x.client.ChangeWindowAttributes(x.root, { eventMask: x11.eventMask.SubstructureNotify });
    x.onEvent((event) => {
      if (event.name !== 'ClientMessage' || event.wid !== window.id) return;
      if (event.message_type === x.atoms[type]) requests.push(event.data);
    });
    return requests;
  }

  async function whileManagerIsBusy(run: () => Promise<void>): Promise<void> {
    const manager = Number(execFileSync('pgrep', ['-x', '-P', String(process.pid), 'openbox']));
    process.kill(manager, 'SIGSTOP');
    try {
      await run();
    } finally {
      process.kill(manager, 'SIGCONT');
    }
  }

  it('tell each change, and come back as they were', async () => {
    const window = await open({ hidden: false });
    const events = recordEvents(window);
    expect(await next(events, 2)).toEqual(['show', 'focus']);

    await window.maximize();
    await window.hide();
    expect((await next(events, 2)).sort()).toEqual(['blur', 'hide']);
    expect(window).toMatchObject({ isVisible: false, isFocused: false });
    expect(await isOnScreen(window)).toBe(false);

    await window.show();
    expect(await next(events, 2)).toEqual(['show', 'focus']);
    expect(window).toMatchObject({ isVisible: true, isMaximized: true });
    expect(await isOnScreen(window)).toBe(true);

    await window.minimize();
    expect((await next(events, 2)).sort()).toEqual(['blur', 'minimize']);
    expect(window).toMatchObject({ isVisible: true, isMinimized: true });

    await window.restore();
    expect(await next(events, 2)).toEqual(['restore', 'focus']);

    application.x.client.DestroyWindow(window.id);
    await vi.waitFor(() => expect(events.at(-1)).toBe('destroyed'));
    await window.show(); // harmless from now on
  });

  it('stay where they are, however often they are hidden', async () => {
    const window = await open({ hidden: false });
    const before = await place(window);
    for (const _time of [1, 2]) {
      await window.hide();
      await window.show();
    }
    expect(await place(window)).toEqual(before);
  });

  it.each([
    { by: 'its title bar', left: 0, top: 37, isUndone: true },
    { by: 'more, as away from a monitor that has gone', left: -60, top: 0, isUndone: false },
  ])(
    'go back to their place when the desktop moves them by $by',
    async ({ left, top, isUndone }) => {
      const window = await open({ hidden: false });
      const before = await place(window);
      const moved = { left: before.left + left, top: before.top + top };
      await window.hide();
      window.on('show', () => {
        application.x.client.ConfigureWindow(window.id, { x: moved.left, y: moved.top });
        // This process stands still until the window manager has done it.
        Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 300);
      });
      await window.show();
      expect(await place(window)).toEqual(isUndone ? before : moved);
    },
  );

  it('come anew where the desktop has begun their frame, and forgotten it', async () => {
    const { x } = application;
    const window = await open({ hidden: true });
    x.writeNumbers(window.id, '_MUTTER_NEEDS_FRAME', 'CARDINAL', [1]);
    let shown: Promise<void> | undefined;
    await whileManagerIsBusy(async () => {
      shown = window.show();
      const isAwaited = () => x.readNumbers(window.id, '_MUTTER_NEEDS_FRAME');
      await vi.waitFor(async () => expect(await isAwaited()).toEqual([]), 5000);
    });
    await shown;
    expect(await isOnScreen(window)).toBe(true);
  });

  it('stay off the screen when they open hidden, until they are shown', async () => {
    const other = await open({ hidden: false });
    const window = await open({ hidden: true });
    expect(window.isVisible).toBe(false);
    expect(await isOnScreen(window)).toBe(false);
    await vi.waitFor(() => expect(other.isFocused).toBe(true));
    // The page reads here that it is not seen.
    const states = await application.x.readNumbers(window.id, '_NET_WM_STATE');
    expect(states).toEqual([application.x.atoms._NET_WM_STATE_HIDDEN]);

    await window.show();
    expect(await isOnScreen(window)).toBe(true);
    expect((await place(window)).left).toBeGreaterThanOrEqual(0);
  });

  it('are minimised without being seen when they were hidden', async () => {
    const other = await open({ hidden: false });
    const window = await open({ hidden: true });
    const events = recordEvents(window);
    await window.minimize();
    expect(window).toMatchObject({ isVisible: true, isMinimized: true });
    expect([await isOnScreen(window), other.isFocused]).toEqual([false, true]);
    await window.restore();
    expect(await isOnScreen(window)).toBe(true);
    await vi.waitFor(() => expect(events).toEqual(['minimize', 'restore', 'focus']));
  });

  it('ask for the keyboard, and insist on it while the desktop is busy', async () => {
    const window = await open({ hidden: false });
    await open({ hidden: false });
    await vi.waitFor(() => expect(window.isFocused).toBe(false));
    const requests = recordRequests(window, '_NET_ACTIVE_WINDOW');
    await whileManagerIsBusy(async () => {
      await window.focus({ insists: true });
      await vi.waitFor(() => expect(requests.length).toBeGreaterThan(2), 5000);
    });
    await vi.waitFor(() => expect(window.isFocused).toBe(true));
    const times = requests.map(([_source, time]) => time ?? 0);
    expect(Math.min(...times)).toBeGreaterThan(0);
  });

  it('leave the keyboard to who takes it as soon as they are back', async () => {
    const { x } = application;
    const window = await open({ hidden: false });
    const other = await open({ hidden: false });
    await window.hide();
    const requests = recordRequests(window, '_NET_ACTIVE_WINDOW');
    window.on('focus', () => void other.focus());
    void window.show();
    void window.focus();
    // Both connections have an answer by then, and so all that was sent before.
    await window.setMinSize(100, 100);
    await x.ask((done) => x.client.GetInputFocus(done));
    expect(requests).toHaveLength(1);
    await vi.waitFor(() => expect(other.isFocused).toBe(true));
  });

  it('are minimised also when the engine calls them forward at the same moment', async () => {
    const { x } = application;
    const window = await open({ hidden: false });
    const requests = recordRequests(window, 'WM_CHANGE_STATE');
    let minimized: Promise<void> | undefined;
    await whileManagerIsBusy(async () => {
      minimized = window.minimize();
      await vi.waitFor(() => expect(requests).toHaveLength(1));
      x.client.SendClientMessage(x.root, window.id, x.atoms._NET_ACTIVE_WINDOW, 32, [2, 0, 0]);
      await vi.waitFor(() => expect(requests.length).toBeGreaterThan(1), 5000);
    });
    await minimized;
    expect(window.isMinimized).toBe(true);
  });

  it('are not taken for those of another program', async () => {
    const giveUp = new AbortController();
    const opened = system.expectWindow({
      enginePid: NO_PROCESS,
      hidden: true,
      signal: giveUp.signal,
    });
    const foreign = await open({ hidden: false });
    giveUp.abort(new Error('none came'));
    await expect(opened).rejects.toThrow('none came');
    expect(await isOnScreen(foreign)).toBe(true);
  });

  it('tell whose they are before they show', async () => {
    const { x } = application;
    const marks = () => ({ _GTK_APPLICATION_ID: 'tavio' });
    const marking = await createWindowSystem({ display: system.display, virtual: 'never', marks });
    const opened = marking?.expectWindow({ enginePid, hidden: true });
    application.openWindow({ title: 'Tavio', colour: 0xff0000 });
    const id = (await opened)?.id ?? 0;
    expect(String(await x.readBytes(id, '_GTK_APPLICATION_ID'))).toBe('tavio');
    await marking?.close();
  });

  it('keep their smallest size', async () => {
    const { x } = application;
    const window = await open({ hidden: false });
    await window.setMinSize(350, 250);
    x.client.ConfigureWindow(window.id, { width: 200, height: 280 });
    await vi.waitFor(async () => {
      const size = await x.ask<{ width: number; height: number }>((done) =>
        x.client.GetGeometry(window.id, done),
      );
      expect(size).toMatchObject({ width: 350, height: 280 });
    });
  });

  it('follow the mouse while its button is down', async () => {
    const { x } = application;
    const window = await open({ hidden: false });
    const before = await place(window);
    const mouse = await x.ask<XTestExtension>((done) => x.client.require('xtest', done));
    const move = (left: number) =>
      mouse.FakeInput(MOUSE_MOVES, 0, 0, x.root, before.left + left, before.top + 50);

    move(50);
    mouse.FakeInput(BUTTON_PRESSED, 1, 0, 0, 0, 0);
    await place(window); // now the display has seen the press
    const movement = window.startMove();
    let left = 50;
    await vi.waitFor(async () => {
      left += 10;
      move(left);
      const now = await place(window);
      expect(now.left).toBeGreaterThan(before.left + 50);
      expect(now.top).toBe(before.top);
    });
    mouse.FakeInput(BUTTON_RELEASED, 1, 0, 0, 0, 0);
    await movement;
  });
});

describe('a virtual display', () => {
  afterEach(() => {
    vi.unstubAllEnvs();
  });

  it('ends with the process that started it, even when that is killed', async () => {
    const script = fileURLToPath(new URL('./virtualDisplay.killed.ts', import.meta.url));
    const owner = spawn(process.execPath, ['--import', 'tsx', script], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
    const display = await firstLine(owner);
    const x = await connectToDisplay(display);
    const isGone = new Promise<void>((resolve) => x.onLost(resolve));
    owner.kill('SIGKILL');
    await isGone;
  });

  it('names the program that is missing', async () => {
    const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
    const programs = mkdtempSync(join(tmpdir(), 'tavio-programs-'));
    vi.stubEnv('PATH', programs);
    expect(await createWindowSystem({ display: undefined, virtual: 'if-needed' })).toBeNull();
    expect(errors.mock.lastCall?.[0]).toContain('Xvfb is not installed');

    symlinkSync('/usr/bin/Xvfb', join(programs, 'Xvfb'));
    expect(await createWindowSystem({ display: undefined, virtual: 'if-needed' })).toBeNull();
    expect(errors.mock.lastCall?.[0]).toContain('openbox is not installed');
    rmSync(programs, { recursive: true });
  });

  it('opens no display of its own where nobody would see it', async () => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    for (const display of [undefined, ':4321']) {
      expect(await createWindowSystem({ display, virtual: 'never' })).toBeNull();
    }
  });
});

function recordEvents(window: NativeWindow): (keyof NativeWindowEvents)[] {
  const events: (keyof NativeWindowEvents)[] = [];
  for (const event of EVENTS) window.on(event, () => events.push(event));
  return events;
}

async function next(events: (keyof NativeWindowEvents)[], count: number) {
  await vi.waitFor(() => expect(events.length).toBeGreaterThanOrEqual(count));
  return events.splice(0);
}

const EVENTS = ['show', 'hide', 'minimize', 'restore', 'focus', 'blur', 'destroyed'] as const;

/** Larger than any process id. */
const NO_PROCESS = 2 ** 30;

const BUTTON_PRESSED = 4;
const BUTTON_RELEASED = 5;
const MOUSE_MOVES = 6;

async function firstLine(child: ChildProcess): Promise<string> {
  const [line] = await once(child.stdout ?? child, 'data');
  return String(line).trim();
}
