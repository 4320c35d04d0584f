import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { addHistory } from '../../main/store/testing';
import { startTestService } from '../../service/testing';
import { sessionKept } from '../../tests/sessionKept';
import { startTavio, type Tavio } from '../../tests/tavio';
import { type Figure, median } from './figure';
import { CONVERSATION_ROW, createAccount, measureHeap, signIn } from './writtenAccount';

const HISTORY = { messages: 100_000, conversations: 5000 };
const STARTS = 5;

/** The main window of somebody who has written a lot. */
export async function measureList(): Promise<Figure[]> {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService();
  const start = () => startTavio({ apiOrigin: service.origin, userData });
  let tavio: Tavio | undefined;
  try {
    const user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
    createAccount(userData, user.id, (connection) => addHistory(connection, HISTORY));
    tavio = await start();
    await signIn(await tavio.page(), user);
    await sessionKept(await tavio.page());

    const listMs: number[] = [];
    for (let round = 0; round < STARTS; round += 1) {
      await tavio.quit();
      tavio = await start();
      listMs.push(await (await tavio.page()).evaluate(timeList, CONVERSATION_ROW));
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

/** Turns the wheel over the list, as fast as a person can. */
async function scroll(page: Page): Promise<number> {
  const { x, y } = (await page.locator(CONVERSATION_ROW).first().boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.move(x + 50, y + 50);
  const measured = page.evaluate(longestFrame, 3000);
  for (let turns = 0; turns < 150; turns += 1) await page.mouse.wheel(0, 300);
  return measured;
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
