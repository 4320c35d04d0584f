/*
 * Measures the main window of an account with a long history: the time until its list is drawn,
 * the longest frame while it scrolls, the heap, and the processor time that a sent text costs the
 * main process. The groups are created at the service and the user signs in once; the history is
 * then written straight into the account on disk while the application is not running. Several
 * starts time the list, and the last of them stays open for the other figures.
 */
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import WebSocket from 'ws';
import { addHistory } from '../../main/store/testing';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { sessionKept } from '../../tests/sessionKept';
import { findFreePort, startTavio, type Tavio } from '../../tests/tavio';
import { type Figure, median } from './figure';
import { longestFrame, measureScrolling } from './frames';
import {
  addGroupMessages,
  CONVERSATION_ROW,
  measureHeap,
  signIn,
  writeAccount,
} from './writtenAccount';

/** Half of the messages lie in groups. */
const MESSAGES = 100_000;
const CONVERSATIONS = 5000;
const GROUPS = 50;
const STARTS = 5;
const TEXTS = 20;

/** The main window of somebody who has written a lot. */
export async function measureList(): Promise<Figure[]> {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService();
  const port = await findFreePort();
  // The folder is the same each time, so that the session and the history outlast a restart. The
  // port is fixed so that `evaluateAlone` knows where to ask.
  const start = () => startTavio({ apiOrigin: service.origin, userData, port });
  let tavio: Tavio | undefined;
  try {
    const user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
    const groupIds = await createGroups(service, user);
    tavio = await start();
    await signIn(await tavio.page(), user);
    // The later starts sign nobody in, so the session has to be kept before the application quits.
    await sessionKept(await tavio.page());
    await tavio.quit();
    // The first synchronisation would have marked what the service knows nothing of as read.
    writeAccount(userData, user.id, (connection) => {
      // 50,000 messages over 5,000 conversations come to 10 each on average, and the other 50,000
      // over 50 groups to 1,000 each.
      addHistory(connection, { messages: MESSAGES / 2, conversations: CONVERSATIONS });
      addGroupMessages(connection, groupIds, MESSAGES / 2);
    });

    const listMs: number[] = [];
    for (let round = 0; round < STARTS; round += 1) {
      // In the first round the application has quit already, so `quit` has to bear a second call.
      await tavio.quit();
      tavio = await start();
      // Sends the source text of `timeList` with its argument. That function can therefore use
      // nothing from this module, and the selector must not contain a single quote.
      listMs.push(await evaluateAlone(port, `(${timeList})('${CONVERSATION_ROW}')`));
    }
    const page = await tavio.page();
    const scrollMs = await measureScrolling(page.locator(CONVERSATION_ROW).first());
    const stillMs = await page.evaluate(longestFrame, 2000);
    const heapMb = await measureHeap(page);
    // Comes last, because it opens a conversation and adds texts, which would change what the
    // other figures measure.
    const textMs = await measureTexts(page, tavio.process.pid ?? 0);

    const value = median(listMs);
    // The frame time is rounded down before it is compared: two frames at 60 Hz last 33.3 ms and
    // still keep the limit of 33.
    return [
      {
        name: 'load event to the list of 5,000 conversations and 50 groups',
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
      {
        name: `main process at work for one sent text, with 100,000 messages`,
        value: textMs,
        unit: 'ms',
        limit: 'at most 50 ms',
        isKept: textMs <= 50,
      },
    ];
  } finally {
    // The application quits before the folder in which it writes is removed.
    await tavio?.quit();
    await service.close();
    rmSync(userData, { recursive: true, force: true });
  }
}

async function createGroups(service: TestService, { token }: TestUser): Promise<string[]> {
  const ids: string[] = [];
  for (let number = 0; number < GROUPS; number += 1) {
    const body = { name: `Grupo ${number}`, member_ids: [] };
    const answer = await service.request('POST', '/api/groups', { token, body });
    ids.push(answer.body.group.id);
  }
  return ids;
}

/**
 * In the page of the first window. A driver of whole applications would listen to all that the page
 * receives, and the list is much.
 */
async function evaluateAlone(port: number, expression: string): Promise<number> {
  // Asks every 20 ms until a number comes back. A refused connection, a list without the page and
  // an answer without a value all lead to another try, so this can be called while the application
  // is still starting.
  for (;;) {
    const answer = await fetch(`http://127.0.0.1:${port}/json`).catch(() => undefined);
    const targets = ((await answer?.json()) ?? []) as {
      url: string;
      webSocketDebuggerUrl: string;
    }[];
    const page = targets.find(({ url }) => url.includes('tavio.localhost'));
    const value = page && (await evaluateIn(page.webSocketDebuggerUrl, expression));
    // A page that is still loading may lose what it was asked.
    if (typeof value === 'number') return value;
    await wait(20);
  }
}

/**
 * Each question has a socket of its own and switches on no events, so the first message is the
 * answer and the id can stay 1. `awaitPromise` holds the answer back until the promise in the page
 * has settled. A protocol error has no `result` and gives undefined.
 */
async function evaluateIn(address: string, expression: string): Promise<unknown> {
  const socket = new WebSocket(address);
  await once(socket, 'open');
  const params = { expression, awaitPromise: true, returnByValue: true };
  socket.send(JSON.stringify({ id: 1, method: 'Runtime.evaluate', params }));
  const [answer] = await once(socket, 'message');
  socket.close();
  return JSON.parse(String(answer)).result?.result.value;
}

/** What the texts cost over a time in which nothing happens. */
async function measureTexts(page: Page, pid: number): Promise<number> {
  await page.locator(CONVERSATION_ROW).first().click();
  const field = page.locator('.composer-field');
  await field.waitFor();
  // With or without texts it waits for the same 20 × 300 + 1000 ms, so that subtracting one from
  // the other leaves the cost of the texts.
  const during = async (send: boolean) => {
    const beforeMs = processorMs(pid);
    for (let sent = 0; sent < TEXTS; sent += 1) {
      if (send) {
        await field.fill(`Texto ${sent}`);
        await field.press('Enter');
      }
      await wait(300);
    }
    // Gives the work for the last text time to end, so that it is still counted.
    await wait(1000);
    return processorMs(pid) - beforeMs;
  };
  // The first quiet stretch is thrown away, so that work left over from opening the conversation
  // does not raise the value at rest.
  await during(false);
  const stillMs = await during(false);
  // 900 ms with texts and 100 ms without give 800 / 20 = 40 ms for each text.
  return ((await during(true)) - stillMs) / TEXTS;
}

/** How long the process has been at work since its start. The system counts in hundredths of a second. */
function processorMs(pid: number): number {
  // The program's name stands in brackets and may contain spaces, so counting starts behind it, at
  // the state. From there, 11 and 12 are the time in user mode and in the kernel: 150 and 30
  // hundredths give 1800 ms.
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ') ?? [];
  return 10 * (Number(fields[11]) + Number(fields[12]));
}

/** Runs in the page. From the load event until the first row has been drawn. */
async function timeList(row: string): Promise<number> {
  // Looks once per frame. The frame in which the row is found has not been painted yet, so one
  // more is awaited.
  while (!document.querySelector(row)) await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  // `loadEventEnd` and `performance.now()` count from the same origin, so their difference is the
  // time since the load event.
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return performance.now() - (navigation?.loadEventEnd ?? Number.NaN);
}
