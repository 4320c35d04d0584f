import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { DatabaseManager } from '../../main/store';
import { databaseKeyFor } from '../../main/store/keyFile';
import { migrations } from '../../main/store/migrations';
import { addHistory, createOldDatabase, noKeyStore } from '../../main/store/testing';
import { startTestService, type TestUser } from '../../service/testing';
import { sessionKept } from '../../tests/sessionKept';
import { startTavio, type Tavio } from '../../tests/tavio';
import { type Figure, median } from './figure';

const HISTORY = { messages: 100_000, conversations: 5000 };
const STARTS = 5;
const ROW = '.conversation-list li';

/** The main window of somebody who has written a lot. */
export async function measureList(): Promise<Figure[]> {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService();
  const start = () => startTavio({ apiOrigin: service.origin, userData });
  let tavio: Tavio | undefined;
  try {
    const user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
    createAccount(userData, user.id);
    tavio = await start();
    await signIn(await tavio.page(), user);

    const listMs: number[] = [];
    for (let round = 0; round < STARTS; round += 1) {
      await tavio.quit();
      tavio = await start();
      listMs.push(await (await tavio.page()).evaluate(timeList, ROW));
    }
    const page = await tavio.page();
    const scrollMs = await scroll(page);
    const stillMs = await page.evaluate(longestFrame, 2000);
    const heapMb = await measureHeap(page);

    const value = median(listMs);
    return [
      {
        name: 'load event to the list of 5,000 conversations',
        value,
        unit: 'ms',
        limit: 'at most 1000 ms',
        isKept: value <= 1000,
      },
      {
        name: 'longest frame while the list scrolls, beside one at rest',
        value: scrollMs,
        baseline: stillMs,
        unit: 'ms',
        limit: 'at most 33 ms',
        isKept: Math.floor(scrollMs) <= 33,
      },
      {
        name: 'heap of the main window',
        value: heapMb,
        unit: 'MB',
        limit: 'at most 80 MB',
        isKept: heapMb <= 80,
      },
    ];
  } finally {
    await tavio?.quit();
    await service.close();
    rmSync(userData, { recursive: true, force: true });
  }
}

function createAccount(userData: string, userId: string): void {
  const { log, warn } = console;
  console.log = console.warn = () => undefined;
  const keyStore = noKeyStore;
  const manager = new DatabaseManager({ userData, keyStore, esDeLosDatos: () => null });
  const key = databaseKeyFor(userData, userId, keyStore);
  const connection = createOldDatabase(manager.rutaDe(userId), migrations.length, key);
  addHistory(connection, HISTORY);
  connection.close();
  Object.assign(console, { log, warn });
}

async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.locator('input[type=email]').fill(email);
  await page.locator('input[type=password]').fill(password);
  await page.locator('button[type=submit]').click();
  await page.locator(ROW).first().waitFor();
  await sessionKept(page);
}

/** Turns the wheel over the list, as fast as a person can. */
async function scroll(page: Page): Promise<number> {
  const { x, y } = (await page.locator(ROW).first().boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.move(x + 50, y + 50);
  const measured = page.evaluate(longestFrame, 3000);
  for (let turns = 0; turns < 150; turns += 1) await page.mouse.wheel(0, 300);
  return measured;
}

async function measureHeap(page: Page): Promise<number> {
  const protocol = await page.context().newCDPSession(page);
  await protocol.send('HeapProfiler.collectGarbage');
  const { usedSize } = await protocol.send('Runtime.getHeapUsage');
  return usedSize / 1024 ** 2;
}

/** Runs in the page. From the load event until the first row has been drawn. */
async function timeList(row: string): Promise<number> {
  while (!document.querySelector(row)) await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return performance.now() - (navigation?.loadEventEnd ?? Number.NaN);
}

/** Runs in the page. */
async function longestFrame(durationMs: number): Promise<number> {
  let longestMs = 0;
  const endsAtMs = performance.now() + durationMs;
  for (let lastMs = Number.NaN; !(lastMs > endsAtMs); ) {
    const nowMs = await new Promise(requestAnimationFrame);
    longestMs = Math.max(longestMs, nowMs - lastMs || 0);
    lastMs = nowMs;
  }
  return longestMs;
}
