import type { NativeWindow, WindowSystem } from '../x11';
import type { DevToolsEvents } from './devTools';
import type { EngineProcess, EngineStart } from './engineProcess';
import type { EngineWindow } from './engineWindow';
import { createOpenedPage } from './openedPage';
import { WINDOW_QUERY_NAME } from './pageServer';

export type FirstWindow = Pick<EngineStart, 'display' | 'address' | 'onSpawn'>;

export interface EngineRunnerNeeds {
  windowSystem: WindowSystem | null;
  launch(first: FirstWindow): Promise<EngineProcess>;
  windows: ReadonlyMap<number, EngineWindow>;
  /** What every page of the window runs before its own scripts. */
  scriptFor(window: EngineWindow): string;
  /** Added to what the engine's pages call themselves. */
  productName: string;
}

/** Keeps one engine for all windows. When it has ended, by whatever cause, the next window starts it again. */
export interface EngineRunner {
  /** Resolves when the window is on the display. */
  open(window: EngineWindow, address: string): Promise<void>;
  end(): Promise<void>;
}

const LONGEST_OPENING_MS = 20_000;

export function createEngineRunner(needs: EngineRunnerNeeds): EngineRunner {
  const { windowSystem, windows } = needs;
  let running: EngineProcess | undefined;
  let lastOpening: Promise<unknown> = Promise.resolve();

  async function start(first: FirstWindow): Promise<void> {
    const engine = await needs.launch(first);
    running = engine;
    engine.ended.then(() => {
      running = undefined;
      closeWindows();
    });
    engine.devTools.on('Target.attachedToTarget', (target) => attach(engine, target));
    await engine.devTools.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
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
    if (window.isDestroyed()) return;
    if (!windowSystem) throw new Error('There is no display for a window');
    const { display } = windowSystem;
    const giveUp = new AbortController();
    const giveUpBecause = (reason: string) => giveUp.abort(new Error(reason));
    const timer = setTimeout(giveUpBecause, LONGEST_OPENING_MS, 'The window did not open');
    window.on('closed', () => giveUpBecause('The window was closed'));

    let native: Promise<NativeWindow> | undefined;
    const expectWindow = (enginePid: number) => {
      const { signal } = giveUp;
      native = windowSystem.expectWindow({ enginePid, hidden: !window.options.show, signal });
      native.catch(() => {}); // told below, once the engine has answered
    };
    try {
      if (running) {
        expectWindow(running.pid);
        running.openWindow(address);
      } else {
        await start({ display, address, onSpawn: expectWindow });
      }
      running?.ended.then(() => giveUpBecause('The engine has ended'));
      if (native) window.adopt(await native);
    } finally {
      clearTimeout(timer);
      giveUp.abort();
    }
  }

  return {
    /** One after the other, so that it is clear which window on the display is whose. */
    open(window, address) {
      const opening = lastOpening.then(() => openNow(window, address));
      lastOpening = opening.catch((error) => {
        console.error(`[ENGINE] A window did not open: ${error.message}`);
      });
      return opening;
    },
    async end() {
      await running?.end();
    },
  };
}

function windowIdOf(address: string): number {
  return URL.canParse(address) ? Number(new URL(address).searchParams.get(WINDOW_QUERY_NAME)) : 0;
}
