import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { PagePacket, RuntimeSettings } from '../../bridge';
import type { Capture } from '../capture';
import type {
  IpcControl,
  NoticeControl,
  PermissionControl,
  PermissionRule,
  Remover,
  ShellWindow,
  SystemControl,
  WindowControl,
} from '../desktopShell';
import { createListeners } from '../listeners';
import type { WindowSystem } from '../x11';
import type { Bounds, DevToolsEvents } from './devTools';
import { type EngineProcess, startEngine } from './engineProcess';
import { EngineWindow, type OpenedPage } from './engineWindow';
import { answerRequest, createIpc } from './ipc';
import type { Reply } from './pageConnection';
import { createPageNotices } from './pageNotices';
import { PAGE_ORIGIN, type PageSetup, type ShellRequests } from './pagePackets';
import { type PageServer, startPageServer, WINDOW_QUERY_NAME } from './pageServer';

export interface EngineNeeds {
  /** Null where there is no display: then no window ever opens. */
  windowSystem: WindowSystem | null;
  capture: Capture;
  /** Shows the notices that the pages make themselves. */
  notices: NoticeControl;
  /** Path of the installed Chromium, as `findEngine` gives it. */
  program: () => string;
  /** Folder of the built pages. */
  pages: string;
  /** Origin of a server that builds the pages as they are asked for, in place of the folder. */
  developmentServer?: string;
  /** File of the built page script. */
  pageScript: string;
  userData: string;
  /** Written into each page; the version also goes into the user agent. */
  settings: RuntimeSettings;
  /** Opens the engine's debugging port as well. Never given in a packaged build. */
  devToolsPort?: number;
  /** SHA-256 in base64 of the one public key that is trusted without a certificate authority. */
  trustedKey?: string;
}

export interface Engine {
  readonly windows: WindowControl;
  readonly ipc: IpcControl;
  readonly permissions: PermissionControl;
  readonly system: Pick<SystemControl, 'writeClipboard' | 'clearLocalStorage'>;
  /**
   * Starts the engine before a window needs it, which then opens sooner. Only for the process that holds
   * the user-data folder: two engines can't share it.
   */
  start(): void;
  /** An audio file takes the place of the microphone, from the engine's next start on. */
  setFakeMicrophone(audioFile: string): void;
  /** The window's id on the X display, null until it is there. */
  nativeWindowId(window: ShellWindow): number | null;
  onWindowAllClosed(listener: () => void): Remover;
  /** Ends the engine in an orderly way. Windows that are still open close without being asked. */
  close(): Promise<void>;
}

export function createEngine(needs: EngineNeeds): Engine {
  const { settings } = needs;
  const profile = join(needs.userData, 'engine');
  const openWindows = new Map<number, EngineWindow>();
  const secrets = new Map<string, EngineWindow>();
  const listeners = createListeners<{ 'all-closed': () => void }>();
  const ipc = createIpc();
  const pageNotices = createPageNotices(needs);
  const rules: { request: PermissionRule; check: PermissionRule } = {
    request: () => false,
    check: () => false,
  };
  let fakeMicrophone: string | undefined;
  let server: Promise<PageServer> | undefined;
  let running: Promise<EngineProcess> | undefined;
  let lastOpening: Promise<unknown> = Promise.resolve();
  let lastWindowId = 0;

  const pageScript = once(() => readFileSync(needs.pageScript, 'utf8'));

  const shellRequests: {
    [Name in keyof ShellRequests]: (
      window: EngineWindow,
      ...args: Parameters<ShellRequests[Name]>
    ) => ReturnType<ShellRequests[Name]> | Promise<ReturnType<ShellRequests[Name]>>;
  } = {
    report: ipc.report,
    'open-window': (window, address) => window.askForWindow(String(address)),
    leave: (window, address) => void window.askToNavigate(String(address)),
    'move-window': (window) => window.startMove(),
    permission: (window, name) => rules.request(String(name), window.address() || null),
    capture: (window) => needs.capture.request(window.address() || null),
    'show-notice': pageNotices.show,
    'close-notice': pageNotices.close,
  };

  function receive(window: EngineWindow, packet: PagePacket, reply: Reply): void {
    if (packet.kind !== 'shell') {
      ipc.receive(window, packet, reply);
      return;
    }
    const { id, name, value } = packet;
    void answerRequest(id, reply, () => {
      if (!Object.hasOwn(shellRequests, name)) throw new Error(`Unknown request "${name}"`);
      return shellRequests[name as keyof ShellRequests](window, value as never);
    });
  }

  function startServer(): Promise<PageServer> {
    server ??= startPageServer({
      pages: needs.pages,
      developmentServer: needs.developmentServer,
      settings,
      pageScript: pageScript(),
      async beforeDocument(windowId) {
        const window = openWindows.get(windowId);
        await window?.prepared;
        return { title: window?.options.title };
      },
      documentFailed: (windowId, reason) => openWindows.get(windowId)?.failLoading(reason),
      isSecret: (secret) => secrets.has(secret),
      connectPage: (secret, socket) => secrets.get(secret)?.connection.connect(socket),
      connectCapture: (streamId, socket) => void needs.capture.stream(streamId, socket),
    });
    return server;
  }

  function runEngine(): Promise<EngineProcess> {
    if (running) return running;
    const starting = (async () => {
      if (!needs.windowSystem) throw new Error('There is no display for a window');
      const { port } = await startServer();
      const engine = await startEngine({
        program: needs.program(),
        display: needs.windowSystem.display,
        profile,
        pagePort: port,
        devToolsPort: needs.devToolsPort,
        trustedKey: needs.trustedKey,
        fakeMicrophone,
      });
      const { devTools } = engine;
      devTools.on('Target.attachedToTarget', (target) => attach(engine, target));
      await devTools.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }],
      });
      return engine;
    })();
    running = starting;
    const forget = () => {
      if (running === starting) running = undefined;
    };
    starting.then(async (engine) => {
      await engine.ended;
      forget();
      // Those that only wait for their turn open with the next engine.
      for (const window of [...openWindows.values()]) {
        if (window.isOpened()) window.end(new Error('The engine has ended'));
      }
    }, forget);
    return starting;
  }

  /** A page has appeared: that of the window being opened, or one that nobody asked for. */
  function attach(
    engine: EngineProcess,
    { sessionId, targetInfo }: DevToolsEvents['Target.attachedToTarget'],
  ): void {
    const { devTools } = engine;
    const { targetId, url, openerId } = targetInfo;
    const session = devTools.session(sessionId);
    const ignoreFailure = () => {};
    if (url.startsWith('devtools://')) {
      session.send('Runtime.runIfWaitingForDebugger').catch(ignoreFailure);
      return;
    }
    const closeNow = () => {
      devTools.send('Target.closeTarget', { targetId }).catch(ignoreFailure);
    };
    const window = openerId ? undefined : openWindows.get(windowIdOf(url));
    if (!window || window.isOpened()) {
      closeNow();
      return;
    }
    const removeListener = devTools.on('Target.detachedFromTarget', (gone) => {
      if (gone.sessionId !== sessionId) return;
      removeListener();
      window.end();
    });
    const page: OpenedPage = {
      targetId,
      session,
      closeNow,
      openDevTools: () => devTools.send('Target.openDevTools', { targetId }),
      async place({ width, height }) {
        const [{ windowId }, { result }] = await Promise.all([
          devTools.send('Browser.getWindowForTarget', { targetId }),
          session.send('Runtime.evaluate', { expression: SCREEN_AREA, returnByValue: true }),
        ]);
        const screen = result.value as Required<Bounds>;
        const bounds = placeInMiddle(screen, { width, height });
        await devTools.send('Browser.setWindowBounds', { windowId, bounds });
      },
    };
    window
      .attach(page, {
        source: completePageScript(pageScript(), setupOf(window)),
        userAgent: `${engine.userAgent} Tavio/${settings.version}`,
      })
      .catch((error) => window.end(error));
  }

  function setupOf(window: EngineWindow): PageSetup {
    const secret = randomBytes(24).toString('base64url');
    secrets.set(secret, window);
    window.on('closed', () => secrets.delete(secret));
    return {
      secret,
      canRefuseClose: window.options.canRefuseClose === true,
      canNotify: rules.check('notifications', `${PAGE_ORIGIN}/`),
    };
  }

  /** One after the other, so that it is clear which window on the display is whose. */
  function open(window: EngineWindow, address: string): Promise<void> {
    const opening = lastOpening.then(() => openNow(window, address));
    lastOpening = opening.catch(() => {});
    return opening;
  }

  async function openNow(window: EngineWindow, address: string): Promise<void> {
    const engine = await runEngine();
    if (window.isDestroyed() || !needs.windowSystem) return;
    const giveUp = new AbortController();
    const timer = setTimeout(
      () => giveUp.abort(new Error('The window did not open')),
      LONGEST_OPENING_MS,
    );
    window.on('closed', () => giveUp.abort(new Error('The window was closed')));
    void engine.ended.then(() => giveUp.abort(new Error('The engine has ended')));
    try {
      const native = needs.windowSystem.expectWindow({
        enginePid: engine.pid,
        hidden: !window.options.show,
        signal: giveUp.signal,
      });
      engine.openWindow(address);
      window.adopt(await native);
    } finally {
      clearTimeout(timer);
    }
  }

  return {
    windows: {
      pageOrigin: PAGE_ORIGIN,
      create(options) {
        const id = ++lastWindowId;
        const window = new EngineWindow({ id, options, open, receive });
        openWindows.set(id, window);
        window.on('closed', () => {
          openWindows.delete(id);
          // After the listeners of this window, which may open another one.
          setImmediate(() => {
            if (openWindows.size === 0) listeners.fire('all-closed');
          });
        });
        return window;
      },
      all: () => [...openWindows.values()],
    },
    ipc,
    permissions: {
      setRequestRule(rule) {
        rules.request = rule;
      },
      setCheckRule(rule) {
        rules.check = rule;
      },
    },
    system: {
      async writeClipboard(text) {
        const windows = [...openWindows.values()].filter((window) => window.isOpened());
        const window = windows.find((candidate) => candidate.isFocused()) ?? windows[0];
        if (!window) throw new Error('Only a window can write to the clipboard');
        await window.copy(text);
      },
      async clearLocalStorage() {
        const window = [...openWindows.values()].find((candidate) => candidate.isOpened());
        if (window) await window.clearLocalStorage();
        else await rm(join(profile, 'Default', 'Local Storage'), { recursive: true, force: true });
      },
    },
    start() {
      runEngine().catch((error) => console.error('[ENGINE] It did not start:', error.message));
    },
    setFakeMicrophone(audioFile) {
      fakeMicrophone = audioFile;
    },
    nativeWindowId: (window) => (window as EngineWindow).displayId,
    onWindowAllClosed: (listener) => listeners.on('all-closed', listener),
    async close() {
      const engine = await running?.catch(() => undefined);
      await engine?.end();
      (await server)?.close();
    },
  };
}

const LONGEST_OPENING_MS = 20_000;

/** The part of the screen that panels leave free. */
const SCREEN_AREA = `({
  left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight,
})`;

function placeInMiddle(
  screen: Required<Bounds>,
  size: { width: number; height: number },
): Required<Bounds> {
  const width = Math.min(size.width, screen.width);
  const height = Math.min(size.height, screen.height);
  return {
    left: screen.left + Math.round((screen.width - width) / 2),
    top: screen.top + Math.round((screen.height - height) / 2),
    width,
    height,
  };
}

function windowIdOf(address: string): number {
  return URL.canParse(address) ? Number(new URL(address).searchParams.get(WINDOW_QUERY_NAME)) : 0;
}

/** The page can look into no scope of this function, only call what the script places in its own. */
function completePageScript(script: string, setup: PageSetup): string {
  return `((pageSetup) => {"use strict";\n${script}\n})(${JSON.stringify(setup)});`;
}

function once<Value>(make: () => Value): () => Value {
  let made: { value: Value } | undefined;
  return () => {
    made ??= { value: make() };
    return made.value;
  };
}
