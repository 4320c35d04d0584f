import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { WebSocket } from 'ws';
import type { RuntimeSettings } from '../bridge';
import { type Capture, createCapture } from '../shell/capture';
import type { ShellWindow } from '../shell/desktopShell';
import { createEngine, type Engine, findEngine } from '../shell/engine';
import { createFakeShell, type FakeShell } from '../shell/fakeShell';
import { createWindowSystem, type WindowSystem } from '../shell/x11';
import { findFreePort } from './tavio';

export interface TestEngine extends Engine {
  windowSystem: WindowSystem;
  capture: Capture;
  /** Shows the notices of the pages, and lets a test click them. */
  desktop: FakeShell;
  /** Runs a function in the window's page, as if somebody had just clicked there. */
  inPage<Args extends unknown[], Result>(
    window: ShellWindow,
    run: (...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>>;
  /** Gives the window's page a command of the debugging protocol. */
  command(window: ShellWindow, name: string, params?: object): Promise<unknown>;
  /** Ends the engine's process as a fault of its own would. */
  crash(): Promise<void>;
}

/** A real engine on a display of its own, whose pages consist of the given files. */
export async function startTestEngine(pages: Record<string, string>): Promise<TestEngine> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-engine-'));
  // The engine writes into the home folder as well, which must not be a person's.
  for (const name of ['HOME', 'XDG_CONFIG_HOME', 'XDG_DATA_HOME']) process.env[name] = folder;
  mkdirSync(join(folder, 'pages'));
  for (const [name, text] of Object.entries(pages))
    writeFileSync(join(folder, 'pages', name), text);
  const pageScript = join(folder, 'pageScript.js');
  await build({
    entryPoints: [fileURLToPath(new URL('../shell/page/index.ts', import.meta.url))],
    bundle: true,
    format: 'iife',
    outfile: pageScript,
    logLevel: 'warning',
  });

  const windowSystem = await createWindowSystem({ display: undefined, virtual: 'always' });
  if (!windowSystem) throw new Error('The virtual display did not start');
  const desktop = createFakeShell();
  const devToolsPort = await findFreePort();
  const capture = createCapture({ display: windowSystem.display });
  const engine = createEngine({
    windowSystem,
    capture,
    notices: desktop.notices,
    program: () => findEngine(process.env.PATH ?? ''),
    pages: join(folder, 'pages'),
    pageScript,
    userData: folder,
    settings: { version: '1.2.3' } as RuntimeSettings,
    devToolsPort,
  });
  // Machines for tests have no microphone. The file is missing, which stands for silence.
  engine.setFakeMicrophone(join(folder, 'silence.wav'));
  engine.permissions.setRequestRule(() => true);
  engine.permissions.setCheckRule(() => true);

  /** Sends one command to a target of the debugging port. */
  async function send(address: string, method: string, params: object = {}): Promise<unknown> {
    const socket = new WebSocket(address, { perMessageDeflate: false });
    try {
      return await new Promise((resolve, reject) => {
        socket.once('open', () => socket.send(JSON.stringify({ id: 1, method, params })));
        socket.on('message', (data) => {
          const { id, result, error } = JSON.parse(String(data));
          if (id !== 1) return;
          if (error) reject(new Error(error.message));
          else resolve(result);
        });
        socket.once('error', reject);
        socket.once('close', () => resolve(undefined));
      });
    } finally {
      socket.terminate();
    }
  }

  async function ask(path: string): Promise<unknown> {
    return (await fetch(`http://127.0.0.1:${devToolsPort}/json/${path}`)).json();
  }

  const testEngine: TestEngine = {
    ...engine,
    windowSystem,
    capture,
    desktop,
    async command(window, name, params) {
      const targets = (await ask('list')) as { url: string; webSocketDebuggerUrl: string }[];
      const target = targets.find(
        ({ url }) => new URL(url).searchParams.get('window') === String(window.id),
      );
      if (!target) throw new Error(`Window ${window.id} has no page`);
      return send(target.webSocketDebuggerUrl, name, params);
    },
    async inPage(window, run, ...args) {
      const answer = (await testEngine.command(window, 'Runtime.evaluate', {
        expression: `(${run})(...${JSON.stringify(args)})`,
        awaitPromise: true,
        returnByValue: true,
        userGesture: true,
      })) as {
        result: { value: never };
        exceptionDetails?: { exception?: { description?: string } };
      };
      if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description);
      return answer.result.value;
    },
    async crash() {
      const { webSocketDebuggerUrl } = (await ask('version')) as { webSocketDebuggerUrl: string };
      await send(webSocketDebuggerUrl, 'Browser.crash');
    },
    async close() {
      capture.close();
      await engine.close();
      await windowSystem.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
  return testEngine;
}
