import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import es from '../../locales/es.json';
import { startTestService, type TestService } from '../../service/testing';
import { startTavio } from '../../tests/tavio';
import { type Figure, median, slowestOf95 } from './figure';
import { signIn } from './writtenAccount';

const MEETINGS = 200;
const OPENINGS = 15;
const MOVES = 100;
const BLOCK = '.meeting-block';

/** The week of somebody who hardly leaves the table. */
export async function measureCalendar(): Promise<Figure[]> {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService({ sampleWorld: true });
  const ana = await service.signUp('ana', { preferred_language: 'es' });
  await fillWeek(service, ana.token);
  const tavio = await startTavio({ apiOrigin: service.origin, userData });
  try {
    const page = await tavio.page();
    await signIn(page, ana);
    const openMs = await openWeek(page);
    const stillMs = slowestOf95(await page.evaluate(timeFrames, MOVES));
    const { frameMs, scriptMs } = await dragMeeting(page);
    return [
      {
        name: `press to a week of ${MEETINGS} meetings`,
        value: openMs,
        unit: 'ms',
        limit: 'at most 150 ms',
        isKept: openMs <= 150,
      },
      {
        name: '95 of 100 frames while a meeting is dragged',
        value: frameMs,
        baseline: stillMs,
        unit: 'ms',
        limit: 'under 33 ms',
        isKept: frameMs < 33.5,
      },
      {
        name: '95 of 100 frames while a meeting is dragged, script',
        value: scriptMs,
        unit: 'ms',
        limit: 'at most 8 ms',
        isKept: scriptMs <= 8,
      },
    ];
  } finally {
    await tavio.quit();
    await service.close();
    rmSync(userData, { recursive: true, force: true });
  }
}

/** The present one, with up to three meetings at the same time. */
async function fillWeek(service: TestService, token: string): Promise<void> {
  const now = new Date();
  const monday = now.getDate() - ((now.getDay() + 6) % 7);
  for (let number = 0; number < MEETINGS; number += 1) {
    const minute = 8 * 60 + Math.floor(number / 7) * 25;
    const day = monday + (number % 7);
    const start = new Date(now.getFullYear(), now.getMonth(), day, 0, minute).getTime();
    const times = { starts_at: start, ends_at: start + 3_600_000 };
    const body = { title: `Reunión ${number}`, ...times };
    await service.request('POST', '/api/scheduled-meetings', { token, body });
  }
}

async function openWeek(page: Page): Promise<number> {
  const links = page.locator('.sidebar-navigation');
  const openMs: number[] = [];
  for (let opening = 0; opening <= OPENINGS; opening += 1) {
    await links.getByText(es.tabs.contacts).click();
    await page.locator(BLOCK).first().waitFor({ state: 'detached' });
    const shown = page.evaluate(timeOpening, { block: BLOCK, count: MEETINGS });
    await links.getByText(es.tabs.meetings).click();
    openMs.push(await shown);
  }
  // The first time the meetings come from the service.
  return median(openMs.slice(1));
}

/** Up and down through the week, so that all the others make room. */
async function dragMeeting(page: Page) {
  const protocol = await page.context().newCDPSession(page);
  // The thread's own time: what else the computer does doesn't count.
  await protocol.send('Performance.enable', { timeDomain: 'threadTicks' });
  const readScriptMs = async () => {
    const { metrics } = await protocol.send('Performance.getMetrics');
    return 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0);
  };
  const grid = await page.locator('.time-grid-scroll').boundingBox();
  if (!grid) throw new Error('There is no calendar');
  const pointAt = (move: number) =>
    [
      grid.x + 60 + ((grid.width - 80) * move) / MOVES,
      grid.y + grid.height * (0.5 + 0.4 * Math.sin(move / 5)),
    ] as const;

  await page.mouse.move(...pointAt(0));
  await page.mouse.down();
  const frames = page.evaluate(timeFrames, MOVES);
  for (let move = 0; move < MOVES; move += 1) {
    await page.mouse.move(...pointAt(move));
    await wait(16);
  }
  const frameMs = slowestOf95(await frames);

  const scriptMs: number[] = [];
  let beforeMs = await readScriptMs();
  for (let move = MOVES; move > 0; move -= 1) {
    await page.mouse.move(...pointAt(move));
    await wait(16);
    const nowMs = await readScriptMs();
    scriptMs.push(nowMs - beforeMs);
    beforeMs = nowMs;
  }
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await protocol.detach();
  return { frameMs, scriptMs: slowestOf95(scriptMs) };
}

/** Runs in the page, like the next one: from the next press until all meetings are drawn. */
async function timeOpening({ block, count }: { block: string; count: number }): Promise<number> {
  const { timeStamp } = await new Promise<Event>((resolve) => {
    addEventListener('pointerdown', resolve, { once: true, capture: true });
  });
  while (document.querySelectorAll(block).length < count) {
    await new Promise(requestAnimationFrame);
  }
  await new Promise(requestAnimationFrame);
  return performance.now() - timeStamp;
}

/** From each picture to the next. */
async function timeFrames(count: number): Promise<number[]> {
  const frames: number[] = [];
  let lastMs = await new Promise<number>(requestAnimationFrame);
  while (frames.length < count) {
    const nowMs = await new Promise<number>(requestAnimationFrame);
    frames.push(nowMs - lastMs);
    lastMs = nowMs;
  }
  return frames;
}
