/*
 * Measures how the main window copes with a large stored history: opening a long conversation,
 * drawing one new message, typing, and the heap after many conversations. The history is written
 * before the app starts, and the page is reloaded before the sign-in so that the drawing hook is
 * in place. The steps lean on one another: the long conversation stays open after its last timed
 * opening, is scrolled back, receives the message and then takes the keys. Functions that run in
 * the page leave their results on its window, where later ones read them.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { DesktopApi } from '../../bridge';
import type { Connection } from '../../main/store/store';
import { addHistory } from '../../main/store/testing';
import { startTestService, type TestUser, textMessage } from '../../service/testing';
import { startTavio } from '../../tests/tavio';
import { type Figure, median, slowestOf95 } from './figure';
import { CONVERSATION_ROW, measureHeap, signIn, writeAccount } from './writtenAccount';

const LONG = 100_000;
const OTHERS = 100;
const MESSAGES_OF_OTHERS = 100;
const OPENINGS = 15;
const LISTED = 500;
const KEYS = 100;
/** A person who types fast. */
const KEY_EVERY_MS = 60;

interface BenchPage extends Window {
  desktopApi: DesktopApi;
  /** The messages that were drawn since it was emptied. */
  drawn: Set<unknown>;
  /** From each key until it shows. */
  keysMs: number[];
}

/** Conversations on the screen of somebody who has written a lot. */
export async function measureChat(): Promise<Figure[]> {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService();
  const ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const bea = await service.signUp('bea');
  // Goes into the folder that the app is started with below, and needs the id that the service
  // gave Ana.
  writeAccount(userData, ana.id, (connection) => writeHistory(connection, ana, bea));
  const tavio = await startTavio({ apiOrigin: service.origin, userData });
  try {
    const page = await tavio.page();
    await watchDrawing(page);
    await signIn(page, ana);

    const heapBeforeMb = await measureHeap(page);
    await openAndLeaveOthers(page);
    // Read before the long conversation is opened, so its rows don't count as something the others
    // left behind.
    const heapMb = await measureHeap(page);

    const openMs = await openLongOne(page);
    await scrollBack(page);
    // Scrolling back has drawn hundreds of messages, which would otherwise be counted with the new
    // one.
    await page.evaluate(forgetDrawn);
    service
      .connect('/messaging', bea.token)
      .emit('send_message', textMessage({ receiver_id: ana.id }, 'Nuevo'));
    await page.getByRole('log').getByText('Nuevo', { exact: true }).waitFor();
    // Leaves time for drawings that follow the first, so that a late one is counted too.
    await wait(1000);
    const drawn = await page.evaluate(countDrawn);
    const { showMs, scriptMs } = await type(page);

    return [
      {
        name: 'press to a conversation of 100,000 messages',
        value: openMs,
        unit: 'ms',
        limit: 'at most 150 ms',
        isKept: openMs <= 150,
      },
      {
        name: `drawn for a new message in a list of ${LISTED}`,
        value: drawn,
        unit: 'items',
        limit: 'one',
        isKept: drawn === 1,
      },
      {
        name: `95 of ${KEYS} keys in the composer, until they show`,
        value: showMs,
        unit: 'ms',
        limit: 'at most 33 ms',
        isKept: Math.floor(showMs) <= 33,
      },
      {
        name: `95 of ${KEYS} keys in the composer, script`,
        value: scriptMs,
        unit: 'ms',
        limit: 'at most 8 ms',
        isKept: scriptMs <= 8,
      },
      {
        name: `heap after ${OTHERS} conversations were opened and left`,
        value: heapMb,
        baseline: heapBeforeMb,
        unit: 'MB',
        limit: 'at most 20 MB over the start',
        isKept: heapMb <= heapBeforeMb + 20,
      },
    ];
  } finally {
    await tavio.quit();
    await service.close();
    rmSync(userData, { recursive: true, force: true });
  }
}

/** The long conversation is the first of the list. */
function writeHistory(connection: Connection, ana: TestUser, bea: TestUser): void {
  // With the long one that makes 101 conversations and 100,000 + 10,100 = 110,100 messages.
  const conversations = OTHERS + 1;
  const messages = LONG + conversations * MESSAGES_OF_OTHERS;
  addHistory(connection, { messages, conversations });
  // Sorted, so the id is the same whichever of the two comes first.
  const id = [ana.id, bea.id].sort().join('_');
  connection
    .prepare(
      "UPDATE conversations SET id = ?, user_id = ?, last_message_time = ? WHERE id = 'ana_0'",
    )
    .run(id, bea.id, Date.now());
  // Row ids above 110,100 − 100,000 = 10,100 belong to the last 100,000 messages. They move to the
  // long conversation, together with those it had under its former id.
  connection
    .prepare("UPDATE messages SET conversation_id = ? WHERE conversation_id = 'ana_0' OR rowid > ?")
    .run(id, messages - LONG);
}

async function openAndLeaveOthers(page: Page): Promise<void> {
  // A locator is looked up anew at each use, so after an arrow key it stands for the row that can
  // be focused by then.
  const tabStop = page.locator(`${CONVERSATION_ROW} [tabindex="0"]`).first();
  for (let opened = 0; opened < OTHERS; opened += 1) {
    // Moves before it opens, which passes over the long conversation at the top: 100 steps for the
    // 100 others.
    await tabStop.press('ArrowDown');
    const name = await tabStop.locator('.conversation-name').innerText();
    await tabStop.press('Enter');
    await page.locator('.chat-header h1').filter({ hasText: name }).waitFor();
    await page.locator('.chat-row').first().waitFor();
  }
  // The last conversation has to be left as well, and its header gone, before the heap is read.
  await page.locator('.sidebar-navigation').getByRole('link').first().click();
  await page.locator('.chat-header').waitFor({ state: 'detached' });
}

/** Each time from another conversation. */
async function openLongOne(page: Page): Promise<number> {
  const rows = page.locator(CONVERSATION_ROW);
  await page.mouse.move(0, 0);
  const openMs: number[] = [];
  // Sixteen openings, of which the median takes the last fifteen.
  for (let opening = 0; opening <= OPENINGS; opening += 1) {
    await rows.nth(1).click();
    await page.locator('.chat-row').first().waitFor();
    // Not awaited here: it ends only after the press on the next line, so waiting for it first
    // would never end.
    const shown = page.evaluate(timeOpening);
    await rows.first().click();
    openMs.push(await shown);
  }
  // The first time the window still learns how to do it.
  return median(openMs.slice(1));
}

async function scrollBack(page: Page): Promise<void> {
  const list = page.getByRole('log');
  // Counts on the list adding older messages whenever it stands at its top, and on the
  // conversation having at least LISTED of them.
  while ((await list.locator('.chat-row').count()) < LISTED) {
    await list.evaluate((element) => {
      element.scrollTop = 0;
    });
    await wait(50);
  }
}

async function type(page: Page) {
  const protocol = await page.context().newCDPSession(page);
  await protocol.send('Performance.enable');
  await page.locator('.composer-field').focus();
  await page.evaluate(watchKeys);
  const scriptMs: number[] = [];
  let beforeMs = Number.NaN;
  // One reading more than there are keys: each reading closes the span of the key before it, and
  // the last round presses none.
  for (let count = 0; count <= KEYS; count += 1) {
    const { metrics } = await protocol.send('Performance.getMetrics');
    // ScriptDuration is a running total in seconds, so one key's share is the difference between
    // two readings.
    const nowMs = 1000 * (metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0);
    if (count > 0) scriptMs.push(nowMs - beforeMs);
    beforeMs = nowMs;
    if (count < KEYS) await page.keyboard.press(count % 6 === 5 ? 'Space' : 'a');
    await wait(KEY_EVERY_MS);
  }
  const showMs = await page.evaluate(() => (window as unknown as BenchPage).keysMs);
  // Of 100 values this takes the 95th from below, so five slow keys may go over the limit.
  return { showMs: slowestOf95(showMs), scriptMs: slowestOf95(scriptMs) };
}

/** Hears from the screens which parts of them were drawn, also when they look as before. */
async function watchDrawing(page: Page): Promise<void> {
  await page.addInitScript(noteDrawnMessages);
  const loaded = page.waitForEvent('load');
  await page.evaluate(() => {
    // The promise isn't handed back, as the reload takes away the page that would have to answer
    // it.
    void (window as unknown as BenchPage).desktopApi.windowAction('reload');
  });
  await loaded;
}

/**
 * The few fields of React's own tree that the hook reads: child is the first part inside, and
 * sibling leads on to the next one beside it.
 */
interface Part {
  child: Part | null;
  sibling: Part | null;
  /** The same part in the last drawing. */
  alternate: Part | null;
  memoizedProps: { className?: string } | null;
  /**
   * For an HTML element's part, the element itself. Kept in a Set, it counts once however often it
   * is drawn.
   */
  stateNode: unknown;
}

/** Runs in the page, before its own scripts. */
function noteDrawnMessages(): void {
  const drawn = new Set<unknown>();
  function visit({ child, alternate }: Part): void {
    // Below a part that was left alone, everything is the very same.
    if (child === alternate?.child) return;
    for (let part = child; part; part = part.sibling) {
      const { memoizedProps: props, stateNode } = part;
      // React keeps the old props object for a part that it skips, so a different object means
      // drawn, even with equal contents. A new part has no alternate and counts too.
      const isDrawn = props !== part.alternate?.memoizedProps;
      // The space matters: "message own" is counted, "message-text" isn't.
      if (isDrawn && /^message /.test(props?.className ?? '')) drawn.add(stateNode);
      visit(part);
    }
  }
  // React looks for this hook while it loads, so it must be there before the page's scripts.
  Object.assign(window, {
    drawn,
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      supportsFiber: true,
      inject: () => 1,
      onCommitFiberRoot: (_renderer: number, root: { current: Part }) => visit(root.current),
    },
  });
}

/** Runs in the page, like the next ones. */
function forgetDrawn(): void {
  // Emptied, not replaced, because the hook goes on adding to this very Set.
  (window as unknown as BenchPage).drawn.clear();
}

function countDrawn(): number {
  return (window as unknown as BenchPage).drawn.size;
}

/** From the next press until other messages have been drawn. */
async function timeOpening(): Promise<number> {
  const last = document.querySelector('.chat-row:last-child');
  const { timeStamp } = await new Promise<Event>((resolve) => {
    // The time stamp of the event is when the press happened, so a wait before any script could
    // run is included.
    addEventListener('pointerdown', resolve, { once: true, capture: true });
  });
  // Null covers the moment when the old rows are gone and the new ones aren't there yet.
  while ([null, last].includes(document.querySelector('.chat-row:last-child'))) {
    await new Promise(requestAnimationFrame);
  }
  // New rows can be in the document before they are painted; one frame later that painting is
  // behind them.
  await new Promise(requestAnimationFrame);
  return performance.now() - timeStamp;
}

function watchKeys(): void {
  const keysMs: number[] = [];
  Object.assign(window, { keysMs });
  const { port1, port2 } = new MessageChannel();
  // First in, first out: each message belongs to the oldest key still waiting, so two keys before
  // one picture get a time each.
  const pressedMs: number[] = [];
  // What is posted while a picture is prepared arrives once it is drawn.
  port1.onmessage = () => keysMs.push(performance.now() - (pressedMs.shift() ?? Number.NaN));
  addEventListener('keydown', ({ timeStamp }) => {
    pressedMs.push(timeStamp);
    requestAnimationFrame(() => port2.postMessage(null));
  });
}
