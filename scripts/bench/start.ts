import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { startTestService } from '../../service/testing';
import { findEngine } from '../../shell/engine';
import { createWindowSystem } from '../../shell/x11';
import { findFreePort, startTavio } from '../../tests/tavio';
import { type Figure, median } from './figure';

const pages = fileURLToPath(new URL('../../dist', import.meta.url));
const ROUNDS = 7;
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
};

/** From the start of the process to the page's load event, beside an engine that only loads the page. */
export async function measureStart(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const display = await createWindowSystem({ display: undefined, virtual: 'always' });
  if (!display) throw new Error('There is no display to measure on');
  const service = await startTestService();
  const files = createServer((request, response) => {
    const path = new URL(request.url ?? '/', 'http://localhost').pathname;
    response.setHeader('Content-Type', TYPES[extname(path)] ?? 'application/octet-stream');
    createReadStream(join(pages, path))
      .on('error', () => response.end())
      .pipe(response);
  }).listen(0, '127.0.0.1');
  await once(files, 'listening');
  const { port } = files.address() as { port: number };

  try {
    const tavioMs: number[] = [];
    const bareMs: number[] = [];
    for (let round = 0; round <= ROUNDS; round += 1) {
      const tavio = await timeTavio(service.origin, join(folder, 'tavio'), display.display);
      const bare = await timeEngine(port, join(folder, 'bare'), display.display);
      // The first round makes the profiles and fills the system's caches.
      if (round === 0) continue;
      tavioMs.push(tavio);
      bareMs.push(bare);
    }
    const value = median(tavioMs);
    const baseline = median(bareMs);
    return [
      {
        name: 'start to the load event',
        value,
        baseline,
        unit: 'ms',
        limit: 'at most 300 ms more than a bare engine',
        isKept: value <= baseline + 300,
      },
    ];
  } finally {
    files.close();
    await service.close();
    await display.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

async function timeTavio(apiOrigin: string, userData: string, display: string): Promise<number> {
  const startedAtMs = Date.now();
  const tavio = await startTavio({
    apiOrigin,
    userData,
    env: { TAVIO_HEADLESS: '', DISPLAY: display },
  });
  try {
    const page = await tavio.page();
    await page.waitForLoadState('load');
    return (await page.evaluate(loadedAtMs)) - startedAtMs;
  } finally {
    await tavio.quit();
  }
}

async function timeEngine(pagePort: number, profile: string, display: string): Promise<number> {
  const debuggingPort = await findFreePort();
  const startedAtMs = Date.now();
  const engine = spawn(
    findEngine(process.env.PATH ?? ''),
    [
      `--app=http://127.0.0.1:${pagePort}/index.html`,
      `--user-data-dir=${profile}`,
      `--remote-debugging-port=${debuggingPort}`,
      '--no-first-run',
      '--disable-background-networking',
      '--password-store=basic',
      '--test-type',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    { stdio: 'ignore', env: { ...process.env, DISPLAY: display, HOME: profile } },
  );
  try {
    const browser = await connect(debuggingPort, engine);
    const page = browser.contexts()[0]?.pages()[0];
    if (!page) throw new Error('The engine opened no page');
    await page.waitForLoadState('load');
    const loadedAt = await page.evaluate(loadedAtMs);
    await browser.close();
    return loadedAt - startedAtMs;
  } finally {
    if (engine.exitCode === null) {
      const ended = once(engine, 'exit');
      engine.kill();
      await ended;
    }
  }
}

export async function connect(port: number, engine: ChildProcess) {
  for (;;) {
    try {
      return await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { noDefaults: true });
    } catch (error) {
      if (engine.exitCode !== null) throw error;
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }
}

/** Runs in the page: the engine's own clock says when, however late anybody asks. */
function loadedAtMs(): number {
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return performance.timeOrigin + (navigation?.loadEventEnd ?? Number.NaN);
}
