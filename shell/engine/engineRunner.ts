import type { WindowSystem } from '../x11';
import type { DevToolsEvents } from './devTools';
import type { EngineProcess } from './engineProcess';
import type { EngineWindow } from './engineWindow';
import { createOpenedPage } from './openedPage';
import { WINDOW_QUERY_NAME } from './pageServer';

export interface EngineRunnerNeeds {
  windowSystem: WindowSystem | null;
  launch(windowSystem: WindowSystem): Promise<EngineProcess>;
  windows: ReadonlyMap<number, EngineWindow>;
  /** What every page of the window runs before its own scripts. */
  scriptFor(window: EngineWindow): string;
  /** Added to what the engine's pages call themselves. */
  productName: string;
}

/** Keeps one engine for all windows. When it has ended, by whatever cause, the next window starts it again. */
export interface EngineRunner {
  start(): Promise<EngineProcess>;
  /** Resolves when the window is on the display. */
  open(window: EngineWindow, address: string): Promise<void>;
  end(): Promise<void>;
}

const LONGEST_OPENING_MS = 20_000;

export function createEngineRunner(needs: EngineRunnerNeeds): EngineRunner {
  const { windowSystem, windows } = needs;
  let running: Promise<EngineProcess> | undefined;
  let lastOpening: Promise<unknown> = Promise.resolve();

  function start(): Promise<EngineProcess> {
    if (running) return running;
    const starting = launch();
    running = starting;
    const forget = () => {
      if (running === starting) running = undefined;
    };
    starting.then(
      (engine) => {
        engine.ended.then(() => {
          forget();
          closeWindows();
        });
      },
      (error) => {
        console.error(`[ENGINE] No window can open: ${error.message}`);
        forget();
      },
    );
    return starting;
  }

  async function launch(): Promise<EngineProcess> {
    if (!windowSystem) throw new Error('There is no display for a window');
    const engine = await needs.launch(windowSystem);
    engine.devTools.on('Target.attachedToTarget', (target) => attach(engine, target));
    await engine.devTools.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
    return engine;
  }

  /** Those without a page only wait for their turn, and open with the next engine. */
  function closeWindows(): void {
    for (const window of [...windows.values()]) {
      if (window.page) window.end(new Error('The engine has ended'));
    }
  }

  /** A page has appeared: that of the window being opened, or one that nobody asked for. */
  function attach(
    { devTools, userAgent }: EngineProcess,
    { sessionId, targetInfo }: DevToolsEvents['Target.attachedToTarget'],
  ): void {
    const { targetId, url, openerId } = targetInfo;
    const page = createOpenedPage(devTools, { sessionId, targetId });
    if (url.startsWith('devtools://')) {
      page.session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
      return;
    }
    const window = openerId ? undefined : windows.get(windowIdOf(url));
    if (!window || window.page) {
      page.closeNow();
      return;
    }
    const removeListener = devTools.on('Target.detachedFromTarget', (gone) => {
      if (gone.sessionId !== sessionId) return;
      removeListener();
      window.end();
    });
    window
      .attach(page, {
        script: needs.scriptFor(window),
        userAgent: `${userAgent} ${needs.productName}`,
      })
      .catch((error) => window.end(error));
  }

  async function openNow(window: EngineWindow, address: string): Promise<void> {
    const engine = await start();
    if (!windowSystem || window.isDestroyed()) return;
    const giveUp = new AbortController();
    const giveUpBecause = (reason: string) => giveUp.abort(new Error(reason));
    const timer = setTimeout(giveUpBecause, LONGEST_OPENING_MS, 'The window did not open');
    window.on('closed', () => giveUpBecause('The window was closed'));
    engine.ended.then(() => giveUpBecause('The engine has ended'));
    try {
      const native = windowSystem.expectWindow({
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
    start,
    /** One after the other, so that it is clear which window on the display is whose. */
    open(window, address) {
      const opening = lastOpening.then(() => openNow(window, address));
      lastOpening = opening.catch(() => {});
      return opening;
    },
    async end() {
      const engine = await running?.catch(() => undefined);
      await engine?.end();
    },
  };
}

function windowIdOf(address: string): number {
  return URL.canParse(address) ? Number(new URL(address).searchParams.get(WINDOW_QUERY_NAME)) : 0;
}
