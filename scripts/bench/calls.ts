/*
 * Measures one-to-one calls between Ana and Ben and returns the results as figures. In each round
 * Ben answers once in Tavio and once in a bare browser page, and every answer is followed by a
 * hang-up, so that the next ring starts with no call open. The same two callers then go through a
 * long call for the heap and a video call for the pictures. The clock runs in this process while
 * the sound is noted in a page, so both sides use wall-clock milliseconds.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium } from 'playwright-core';
import { findEngine } from '../../shell/engine';
import { startTwoCallers, type TwoCallers } from '../../tests/calls/twoCallers';
import { startTavio } from '../../tests/tavio';
import { enterBareRoom, firstSound, noteFirstSound, openBareWindow } from './bareWindow';
import { measureCallPictures } from './callPictures';
import { type Figure, median } from './figure';
import { measureHeap } from './writtenAccount';

const ROUNDS = 5;

/** Two people call each other. A number on the command line is how many minutes the long call takes. */
export async function measureCalls(): Promise<Figure[]> {
  // Number makes NaN of a word, and find passes over NaN and 0: the arguments "calls 0 3" give 3
  // minutes, and no usable number gives 1.
  const minutes = process.argv.slice(2).map(Number).find(Boolean) ?? 1;
  const callers = await startTwoCallers();
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    args: ['--autoplay-policy=no-user-gesture-required', '--allow-loopback-in-peer-connection'],
  });
  try {
    // An init script runs only in documents that load after it was added, so this comes before the
    // first call.
    await callers.ben.main.context().addInitScript(noteFirstSound);
    const startPageMs = await timeStartPage(callers.service.origin);
    const callPageMs: number[] = [];
    const tavioMs: number[] = [];
    const bareMs: number[] = [];
    // The two ways of answering take turns within a round, so a computer that slows down midway
    // weighs on both medians.
    for (let round = 0; round < ROUNDS; round += 1) {
      const answered = await answerInTavio(callers);
      callPageMs.push(await answered.page.evaluate(loadingMs));
      tavioMs.push(answered.soundAfterMs);
      await hangUp(callers);
      bareMs.push(await answerInBareWindow(callers, browser));
      await hangUp(callers);
    }
    const sound = { value: median(tavioMs), baseline: median(bareMs) };
    const load = { value: median(callPageMs), baseline: startPageMs };
    // The spread calls are awaited in the order they stand here, so the calls never overlap. The
    // pictures go last because they replace the camera in Ana's windows for good.
    return [
      {
        name: 'from "accept" to the first sound',
        ...sound,
        unit: 'ms',
        limit: 'at most 1 s more than a bare window',
        isKept: sound.value <= sound.baseline + 1000,
      },
      {
        name: "the call window's load event",
        ...load,
        unit: 'ms',
        limit: "at most 300 ms after the main window's",
        isKept: load.value <= load.baseline + 300,
      },
      ...(await measureLongCall(callers, minutes)),
      ...(await measureCallPictures(callers)),
    ];
  } finally {
    await browser.close();
    await callers.quit();
  }
}

/** Of the main window, as somebody finds it who starts Tavio again. */
async function timeStartPage(apiOrigin: string): Promise<number> {
  // One folder serves all the starts, so each finds what the earlier ones left there.
  const userData = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const times: number[] = [];
  // Runs six times for ROUNDS = 5, as the first start isn't counted.
  for (let round = 0; round <= ROUNDS; round += 1) {
    const tavio = await startTavio({ apiOrigin, userData });
    const page = await tavio.page();
    await page.waitForLoadState('load');
    // The first start fills the caches.
    if (round > 0) times.push(await page.evaluate(loadingMs));
    await tavio.quit();
  }
  // Retries, because files can still be busy for a moment after the app has quit.
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 });
  return median(times);
}

/** What a call adds to both windows, from its first tenth to its end. */
async function measureLongCall(callers: TwoCallers, minutes: number): Promise<Figure[]> {
  const { page } = await answerInTavio(callers);
  const windows = { main: callers.ben.main, call: page };
  const measure = async () => ({
    main: await measureHeap(windows.main),
    call: await measureHeap(windows.call),
  });
  // A tenth of the call and then the other nine: for 2 minutes, 12 s and 108 s.
  await wait(minutes * 6000);
  const before = await measure();
  await wait(minutes * 54_000);
  const after = await measure();
  await hangUp(callers);
  return (['main', 'call'] as const).map((name) => ({
    name: `heap of the ${name} window at the end of a call of ${minutes} min, beside its first tenth`,
    value: after[name],
    baseline: before[name],
    unit: 'MB',
    limit: 'at most 10 MB more',
    isKept: after[name] <= before[name] + 10,
  }));
}

/** Ana calls, until it rings at Ben's. */
async function ring({ ana, ben }: TwoCallers) {
  await ana.openSetup('ben');
  await ana.press(ana.main, ana.texts.call.callTo.replace('{{name}}', 'ben'));
  await ben.main
    .getByRole('button', { name: ben.texts.incomingCall.accept, exact: true })
    // What has just appeared takes no press for a moment, which is no part of answering.
    .click({ trial: true });
}

async function hangUp({ ana }: TwoCallers): Promise<void> {
  const page = await ana.callWindow();
  // Listens before the press, or a window that closes at once would leave this waiting for an
  // event already gone.
  const closed = page.waitForEvent('close');
  await ana.press(page, ana.texts.call.endCall);
  await closed;
}

async function answerInTavio(callers: TwoCallers) {
  await ring(callers);
  const { ben } = callers;
  // Taken once it rings, so calling isn't counted but the press itself is.
  const acceptedAtMs = Date.now();
  await ben.press(ben.main, ben.texts.incomingCall.accept);
  const page = await ben.callWindow();
  await page.waitForLoadState('load');
  return { page, soundAfterMs: (await page.evaluate(firstSound)) - acceptedAtMs };
}

/** The same call, in a window with nothing but the client of media rooms. */
async function answerInBareWindow(callers: TwoCallers, browser: Browser): Promise<number> {
  await ring(callers);
  const { service, users } = callers;
  // Must be the user whom Ana calls, as the token asks for the call that rings there.
  const { token } = users[1];
  const ringing = await service.request('GET', '/api/calls/ringing', { token });
  // Looking up the call stays outside the measured time; opening the window belongs to it.
  const acceptedAtMs = Date.now();
  const page = await openBareWindow(browser, service.origin);
  const accepted = await service.request('POST', '/api/calls/accept', {
    token,
    body: { call_session_id: ringing.body.call.call_session_id },
  });
  const { livekit_url: address, callee_token: pass } = accepted.body;
  await enterBareRoom(page, [address, pass]);
  const soundAtMs = await page.evaluate(firstSound);
  await page.close();
  return soundAtMs - acceptedAtMs;
}

/** Runs in a page: from the request for it to its load event. */
function loadingMs(): number {
  // loadEventEnd is 0 until the load event is over. NaN keeps such a reading from passing for a
  // very fast one.
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return navigation?.loadEventEnd || Number.NaN;
}
