import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { openLine } from '../faults/line';
import { createBadLine, loseAnswer, type Trouble } from '../phone/trouble';
import { areFree } from './areFree';
import { type Caller, PATIENCE, startCaller } from './caller';
import { startTwoCallers, type TwoCallers } from './twoCallers';

let callers: TwoCallers;
let line: Awaited<ReturnType<typeof openLine>>;
let ana: Caller;
let ben: Caller;

beforeAll(async () => {
  // Long enough to answer on a crowded computer.
  callers = await startTwoCallers({ ringLimitMs: 25_000 }, async (origin) => {
    line = await openLine(origin);
    return line.origin;
  });
  ({ ana, ben } = callers);
});

afterAll(async () => {
  // One of them may have begun anew.
  await ben?.quit();
  await callers?.quit();
  line?.close();
});

async function isOver(...people: Caller[]): Promise<void> {
  await Promise.all(people.map((person) => person.hasNoCallWindow()));
  await areFree(callers.service, ...callers.users);
}

describe.each([
  ['call', 'callTo'],
  ['videoCall', 'videoCallTo'],
] as const)('%s', (kind, confirm) => {
  async function ring(): Promise<Page> {
    await ana.openSetup('ben', ana.texts.chat[kind]);
    await ana.press(ana.main, ana.texts.call[confirm].replace('{{name}}', 'ben'));
    await ben.main.getByRole('button', { name: ben.texts.incomingCall.accept }).waitFor();
    return ana.callWindow();
  }
  async function talk(): Promise<[Page, Page]> {
    const anas = await ring();
    await ben.press(ben.main, ben.texts.incomingCall.accept);
    const bens = await ben.callWindow();
    await Promise.all([anas, bens].map((window) => window.locator('time').waitFor()));
    return [anas, bens];
  }
  const hangUp = (caller: Caller, window: Page) => caller.press(window, caller.texts.call.endCall);

  // Each begins with a call of its own: the one before has left nobody in a dead one.
  it.each<[string, () => Promise<unknown>]>([
    [
      'is declined',
      async () => ring().then(() => ben.press(ben.main, ben.texts.incomingCall.decline)),
    ],
    ['is given up', async () => hangUp(ana, await ring())],
    ['is not answered', ring],
    ['loses its window while it rings', async () => ring().then(ana.closeCallWindow)],
    ['is ended by the caller', async () => talk().then(([anas]) => hangUp(ana, anas))],
    ['is ended by the other side', async () => talk().then(([, bens]) => hangUp(ben, bens))],
    ['loses its window', async () => talk().then(ben.closeCallWindow)],
    ['loses the service', async () => talk().then(() => callers.service.restart())],
  ])('ends for both when it %s', async (_cause, end) => {
    await end();
    await isOver(ana, ben);
    await expect.poll(() => ben.main.getByText(ben.texts.incomingCall.accept).count()).toBe(0);
  });

  it('rings on for nobody when its answer gets lost, and can be placed again', async () => {
    const anasLine = createBadLine(ana.main.context(), callers.service);
    const countLeft = await anasLine.strike('POST', '/api/calls/initiate', loseAnswer, 1);
    await ana.openSetup('ben', ana.texts.chat[kind]);
    await ana.press(ana.main, ana.texts.call[confirm].replace('{{name}}', 'ben'));
    await expect.poll(countLeft, PATIENCE).toBe(0);
    await isOver(ana, ben);
    const ringing = ben.main.getByRole('button', { name: ben.texts.incomingCall.accept });
    // Much sooner than it would be over by itself.
    await ringing.waitFor({ state: 'detached', timeout: 5000 });
    const [anas] = await talk();
    await hangUp(ana, anas);
    await isOver(ana, ben);
  });

  it('leaves nobody alone who accepts while its caller has lost the network', async () => {
    const anasLine = createBadLine(ana.main.context(), callers.service);
    const loseNetwork: Trouble = async (route, arrive) => {
      await arrive();
      line.set('cut');
      await route.abort();
    };
    await anasLine.strike('POST', '/api/calls/initiate', loseNetwork, 1);
    await ana.openSetup('ben', ana.texts.chat[kind]);
    await ana.press(ana.main, ana.texts.call[confirm].replace('{{name}}', 'ben'));
    await ben.press(ben.main, ben.texts.incomingCall.accept);
    await ben.callWindow();
    // By then she has read that it failed.
    await ana.main.waitForTimeout(8000);
    line.set('open');
    await isOver(ana, ben);
  });

  it('rings no more once the network is back, when its window was closed without one', async () => {
    await ring();
    line.set('cut');
    await ana.closeCallWindow();
    const ringing = ben.main.getByRole('button', { name: ben.texts.incomingCall.accept });
    expect(await ringing.count()).toBe(1);
    line.set('open');
    await ringing.waitFor({ state: 'detached', timeout: 15_000 });
    await isOver(ana, ben);
  });

  it('goes on after ten seconds without a network, and ends for who is left alone', async () => {
    const [anas, bens] = await talk();
    line.set('cut');
    await anas.waitForTimeout(10_000);
    await anas.getByText(ana.texts.call.reconnecting).waitFor();
    line.set('open');
    await anas.getByText(ana.texts.call.reconnecting).waitFor({ state: 'detached' });
    expect(bens.isClosed()).toBe(false);

    line.set('cut');
    await isOver(ben);
    await anas.getByText(ana.texts.call.reconnecting).waitFor();
    await hangUp(ana, anas);
    await ana.hasNoCallWindow();
    line.set('open');
  });

  it.each<[string, () => unknown, () => Promise<void>]>([
    [
      'is gone without a word',
      () => ben.kill(),
      async () => {
        await ben.quit();
        ben = await startCaller(callers.service.origin, callers.users[1], 'fr');
      },
    ],
    ['signs out', () => ben.signOut(), () => ben.signIn()],
    [
      'has signed this computer out from another one',
      () => {
        const [, { token }] = callers.users;
        return callers.service.request('POST', '/api/sessions/close-others', { token, body: {} });
      },
      () => ben.signIn(),
    ],
  ])('ends for the one when the other %s', async (_cause, leave, comeBack) => {
    await talk();
    await leave();
    await isOver(ana);
    await comeBack();
    await ben.hasNoCallWindow();
  });
});
