/*
 * Ends a conversation in many ways and checks that the service then counts the person as free
 * again and that the app can begin anew. One part is about two people at one computer, the other
 * about a person and the assistant; both run through the shared table of causes, each row of which
 * holds a name, the act that ends the talk and, where needed, the way back. The app reaches the
 * service over a line that can be cut, while the tests speak to the service directly. One app
 * serves the tests in turn, so each must leave it signed in and running.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import es from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { openLine } from '../faults/line';
import { areFree } from './areFree';
import { type Caller, PATIENCE, startCaller } from './caller';
import { holdAnswer } from './holdAnswer';
import { areConnected, openInPerson, startInPerson, talkInPerson } from './inPerson';

let service: TestService;
let line: Awaited<ReturnType<typeof openLine>>;
let user: TestUser;
let ana: Caller;

// The order matters: the line needs the address of the service, and begin needs both the line and
// the user.
beforeAll(async () => {
  // On a crowded computer two more windows take their time to join.
  service = await startTestService({ sampleWorld: true, absenceLimitMs: 30_000 });
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  line = await openLine(service.origin);
  await begin();
});

// The app goes first, while the service and the line it uses still exist. The question marks are
// for a start that failed halfway.
afterAll(async () => {
  await ana?.quit();
  await service?.close();
  line?.close();
});

async function begin(): Promise<void> {
  // Each start is another device, of which a person can have four.
  await signOutElsewhere();
  // Goes through the line and not straight to the service, or cutting the line would not touch the
  // app.
  ana = await startCaller(line.origin, user, 'es');
}

/**
 * Sent with the token from the sign-up and not with that of the app, so the app is among the
 * others that are signed out.
 */
const signOutElsewhere = () =>
  service.request('POST', '/api/sessions/close-others', { token: user.token, body: {} });

/**
 * For causes after which the old app has to be cleared away before another one is started.
 */
async function beginAnew(): Promise<void> {
  await ana.quit();
  await begin();
}

/** Its button lies on a screen that nobody reaches during a call with the assistant. */
const SIGNS_OUT = 'the person signs out';

/** What ends every call, and how the person comes back from it. */
const CAUSES: [string, () => unknown, (() => Promise<unknown>)?][] = [
  ['the service begins anew', () => service.restart()],
  [SIGNS_OUT, () => ana.signOut(), () => ana.signIn()],
  ['the person is signed out from another computer', signOutElsewhere, () => ana.signIn()],
  ['Tavio quits', () => ana.quit(), begin],
  ['Tavio is killed', () => ana.kill(), beginAnew],
];

describe('two people at one computer', () => {
  let screen: Page;
  const { start, stop, windowFailed } = es.localTranslation;

  async function talk(): Promise<void> {
    screen = await openInPerson(ana);
    await talkInPerson(ana, screen);
  }

  // Over means three things: no hidden window is left, the service counts the user as free, and
  // the screen, if it still exists, offers to start again.
  async function isOver(): Promise<void> {
    await expect.poll(() => ana.hiddenWindows().length, PATIENCE).toBe(0);
    await areFree(service, user);
    // Whoever still sees the screen can begin again.
    if (!screen.isClosed()) await screen.getByRole('button', { name: start }).waitFor();
  }

  // The acts are functions because screen and ana get their values only when the tests run, and
  // ana is replaced by each new start.
  it.each<(typeof CAUSES)[number]>([
    ['they stop', () => ana.press(screen, stop)],
    ['their window closes', () => screen.evaluate(() => window.close())],
    ['their window loads anew', () => screen.reload()],
    ['a hidden window is gone', () => ana.hiddenWindows()[0]?.evaluate(() => window.close())],
    ...CAUSES,
  ])('talk until %s', async (_cause, end, comeBack) => {
    await talk();
    await end();
    await isOver();
    // Comes last, so that the end is judged before a new sign-in or start could hide what was left
    // over.
    await comeBack?.();
  });

  // The service waits 30 seconds for somebody who is absent. Ten seconds are within that, so the
  // same two hidden windows go on; the second cut lasts until the service has given the person up.
  it('talk on after ten seconds without a network, but not after a minute', async () => {
    await talk();
    line.set('cut');
    await screen.waitForTimeout(10_000);
    line.set('open');
    await areConnected(ana, screen);
    expect(ana.hiddenWindows()).toHaveLength(2);

    line.set('cut');
    await areFree(service, user);
    line.set('open');
    await isOver();
  });

  // The service has already let them begin when stop is pressed, but the page learns of it only
  // afterwards. That late answer must not start the talk.
  it('do not begin when they have stopped before the service let them', async () => {
    screen = await openInPerson(ana);
    const answer = await holdAnswer(screen, '/calls/local-translation');
    await startInPerson(ana, screen);
    await answer.isThere();
    await ana.press(screen, stop);
    await answer.arrive();
    await isOver();
  });

  it('do not begin when one of them gets no window', async () => {
    // The place is taken, as if it were another session's.
    await ana.main.evaluate(() =>
      Reflect.get(window, 'desktopApi').localTranslationWindow.openParticipantWindow({
        participantNumber: 2,
      }),
    );
    // The main window holds the place of participant 2, so the failure must name that number. No
    // hidden window may remain afterwards, not even one that did open.
    screen = await openInPerson(ana);
    await startInPerson(ana, screen);
    await screen.getByText(windowFailed.replace('{{number}}', '2')).waitFor();
    await screen.keyboard.press('Enter');
    await isOver();
  });
});

describe('a person and the assistant', () => {
  const { title, call, hangUp, timeUp } = es.aiCall;
  // Looked up anew at each use, since ana.main belongs to another app after a new start.
  const button = (name: string) =>
    ana.main.getByRole('region', { name: title }).getByRole('button', { name });

  async function talk(): Promise<void> {
    await ana.main.getByRole('link', { name: es.tabs.calls }).click();
    await button(call).click();
    // A single voice at full volume: the assistant is not translated, so there is no quieter
    // original beside it.
    await ana.hears(ana.main, 100);
  }

  /** Nobody is heard, and nobody listens. */
  async function isQuiet(): Promise<void> {
    await ana.hears(ana.main);
    await expect.poll(() => ana.isListenedTo(ana.main)).toBe(false);
  }

  it.each<(typeof CAUSES)[number]>([
    [
      'they hang up, before which no other screen takes its place',
      async () => {
        // The press on another tab must leave the person where they are, with a notice that the
        // microphone is busy; otherwise the button to hang up would be gone.
        await ana.main.getByRole('link', { name: es.tabs.account }).click();
        await ana.main.getByText(es.actas.record.micBusyCall).waitFor();
        await button(hangUp).click();
      },
    ],
    ['the window closes', () => ana.main.close({ runBeforeUnload: true }), beginAnew],
    ...CAUSES.filter(([cause]) => cause !== SIGNS_OUT),
  ])('talk until %s', async (_cause, end, comeBack) => {
    await talk();
    await end();
    await areFree(service, user);
    // After some causes the window no longer exists. The service is asked in every case, the sound
    // only where there is still a page to ask.
    if (!ana.main.isClosed()) await isQuiet();
    await comeBack?.();
  });

  it('talk on after ten seconds without a network, but not after a minute', async () => {
    await talk();
    line.set('cut');
    await ana.main.waitForTimeout(10_000);
    line.set('open');
    await ana.hears(ana.main, 100);

    // This time the cut lasts until the service has let go of the call. Only then can the page,
    // back on the line, offer a new one.
    line.set('cut');
    await areFree(service, user);
    line.set('open');
    await button(call).waitFor(PATIENCE);
    await isQuiet();
  });

  it('talk until the time is up', async () => {
    // With a limit of 15 seconds the end comes within the test. It needs a restart, which also
    // ends nothing here, as no call has begun yet.
    await service.restart(undefined, { assistantLimitMs: 15_000 });
    await talk();
    await ana.main.getByText(timeUp).waitFor();
    await areFree(service, user);
    await service.restart();
  });

  it('do not begin when the person hangs up before the service let them in', async () => {
    await ana.main.getByRole('link', { name: es.tabs.calls }).click();
    // Must be in place before the press, because it replaces the fetch of the page that the press
    // will use.
    const answer = await holdAnswer(ana.main, '/ai-calls');
    await button(call).click();
    await answer.isThere();
    await button(hangUp).click();
    await answer.arrive();
    await button(call).waitFor();
    await areFree(service, user);
  });
});
