import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';

/** Ends before a test's own time, so that one reads what the driver waited for. */
const DRIVER_PATIENCE_MS = 100_000;

const root = fileURLToPath(new URL('..', import.meta.url));

export interface TavioOptions {
  /** Origin of the service. */
  apiOrigin: string;
  /** Survives the end; without one a folder is made that goes with the application. */
  userData?: string;
  /** Another build than that of the checkout. */
  program?: string;
  args?: string[];
  /** Of the engine's DevTools, for who also wants to ask it without this driver. */
  port?: number;
  env?: Record<string, string>;
}

/** The whole application in a process of its own, on a display that nobody sees. */
export interface Tavio {
  readonly userData: string;
  /** What the process has printed so far. */
  log(): string;
  /** Waits for a line with this text. */
  logged(text: string): Promise<void>;
  /** The page of the window with this role, such as "callWindow"; without one, of the main window. */
  page(role?: string): Promise<Page>;
  /** The X display of the windows, for tools that look at the screen. */
  display(): string;
  readonly process: ChildProcess;
  /** A computer that sleeps: all of the application stands still, the engine included. */
  fallAsleep(): void;
  wakeUp(): Promise<void>;
  /** Ends it as the end of the desktop session does; resolves with the exit code. */
  quit(): Promise<number | null>;
}

/** A person's own folders stay untouched. */
export function ownFolders(folder: string): Record<string, string> {
  return {
    HOME: folder,
    XDG_CONFIG_HOME: join(folder, 'config'),
    XDG_DATA_HOME: join(folder, 'data'),
  };
}

export async function startTavio(options: TavioOptions): Promise<Tavio> {
  const ownFolder = options.userData ? null : mkdtempSync(join(tmpdir(), 'tavio-'));
  const userData = options.userData ?? join(ownFolder ?? '', 'user');
  const port = options.port ?? (await findFreePort());
  const certificate = join(root, '.local', 'service.pem');
  const program = options.program ?? join(root, 'build', 'main.js');
  const child = spawn(process.execPath, [program, ...(options.args ?? [])], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      ...ownFolders(ownFolder ?? userData),
      ...(existsSync(certificate) && { NODE_EXTRA_CA_CERTS: certificate }),
      TAVIO_API_ORIGIN: options.apiOrigin,
      TAVIO_USER_DATA: userData,
      TAVIO_HEADLESS: '1',
      TAVIO_DEVTOOLS_PORT: String(port),
      DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
      ...options.env,
    },
  });
  // A test that breaks off leaves nothing running.
  const endToo = () => child.kill();
  process.once('exit', endToo);
  child.once('exit', () => process.off('exit', endToo));
  let log = '';
  const lineWaiters = new Set<() => void>();
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      log += text;
      for (const look of [...lineWaiters]) look();
    });
  }
  let browser: Promise<Browser> | undefined;
  const heard = new WeakSet<Page>();
  let asleepSinceMs = 0;

  /** Opens the driver's line anew where an engine that was told of a sleep has ended it. */
  function drive(): Promise<Browser> {
    // The engine's port opens a moment after its start.
    browser ??= retry(() => connect(port)).then((opened) =>
      opened.once('disconnected', () => {
        browser = undefined;
      }),
    );
    return browser;
  }

  function signal(name: 'SIGSTOP' | 'SIGCONT'): void {
    const found = execFileSync('pgrep', ['-f', userData], { encoding: 'utf8' });
    for (const id of [child.pid ?? 0, ...found.trim().split('\n').map(Number)]) {
      process.kill(id, name);
    }
  }

  const tavio: Tavio = {
    fallAsleep() {
      signal('SIGSTOP');
      asleepSinceMs = performance.now();
    },
    async wakeUp() {
      const sleptMs = performance.now() - asleepSinceMs;
      signal('SIGCONT');
      const pages = (await drive()).contexts().flatMap((context) => context.pages());
      await Promise.all(pages.map((page) => page.evaluate(forgetTime, sleptMs)));
    },
    userData,
    process: child,
    log: () => log,
    logged(text) {
      return new Promise((resolve, reject) => {
        const look = () => {
          if (!log.includes(text)) return;
          lineWaiters.delete(look);
          resolve();
        };
        lineWaiters.add(look);
        look();
        child.once('exit', () => reject(new Error(`It ended without "${text}":\n${log}`)));
      });
    },
    display: () => log.match(/virtual one, (:\d+)/)?.[1] ?? '',

    async page(role) {
      const [context] = (await drive()).contexts();
      if (!context) throw new Error('The engine has no windows');
      context.setDefaultTimeout(DRIVER_PATIENCE_MS);
      const isWanted = (page: Page) => {
        const query = new URL(page.url()).searchParams;
        return role ? query.has(role) : ![...query.keys()].some((name) => name !== 'window');
      };
      const page = context.pages().find(isWanted) ?? (await context.waitForEvent('page', isWanted));
      // The shell answers the question that a close raises; an unheard one would be accepted.
      if (!heard.has(page)) page.on('dialog', () => {});
      heard.add(page);
      return page;
    },

    async quit() {
      await (await browser?.catch(() => undefined))?.close().catch(() => {});
      if (child.exitCode === null && child.signalCode === null) {
        const ended = once(child, 'exit');
        child.kill('SIGTERM');
        await ended;
      }
      // After a kill the engine writes on for a moment: the whole removal has to be repeated then.
      if (ownFolder) await retry(async () => rmSync(ownFolder, { recursive: true, force: true }));
      return child.exitCode;
    },
  };
  return tavio;
}

async function connect(port: number): Promise<Browser> {
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
  const [context] = browser.contexts();
  for (const script of [NAMES_OF_FUNCTIONS, keepClicksApart]) {
    await context?.addInitScript(script);
    await Promise.all(context?.pages().map((page) => page.evaluate(script)) ?? []);
  }
  return browser;
}

/** Where `tsx` runs this driver, the functions that it hands to a page call this one. */
const NAMES_OF_FUNCTIONS = 'globalThis.__name = (value) => value';

/**
 * Runs in a page: the driver is quicker than any hand, and two of its clicks at one place would pass for a
 * double click. Those that it means as one stay one.
 */
export function keepClicksApart(): void {
  let addedMs = 0;
  const putOff = (event: MouseEvent) => {
    if (event.type === 'mousedown' && event.detail === 1) addedMs += 1000;
    const value = event.timeStamp + addedMs;
    Object.defineProperty(event, 'timeStamp', { value, configurable: true });
  };
  for (const type of ['mousedown', 'click'] as const) window.addEventListener(type, putOff, true);
}

/** The engine's own clock stands still in a sleep, and goes on where processes are only stopped. */
function forgetTime(sleptMs: number): void {
  const { now } = performance;
  performance.now = () => now.call(performance) - sleptMs;
}

async function retry<Value>(attempt: () => Promise<Value>): Promise<Value> {
  const giveUpAtMs = performance.now() + 20_000;
  for (;;) {
    try {
      return await attempt();
    } catch (error) {
      if (performance.now() > giveUpAtMs) throw error;
      await new Promise((resolve) => setTimeout(resolve, 100));
    }
  }
}

/** Below those that the system hands out by itself: somebody could get one of them meanwhile. */
export async function findFreePort(): Promise<number> {
  for (;;) {
    const port = randomInt(20_000, 32_000);
    const server = createServer();
    const isFree = await new Promise<boolean>((resolve) => {
      server.once('error', () => resolve(false));
      server.listen(port, '127.0.0.1', () => resolve(true));
    });
    if (!isFree) continue;
    await new Promise((resolve) => server.close(resolve));
    return port;
  }
}
