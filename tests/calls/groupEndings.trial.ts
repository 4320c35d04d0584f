import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import type { TestUser } from '../../service/testing';
import { openLine } from '../faults/line';
import { areFree } from './areFree';
import { type Caller, PATIENCE, startCaller } from './caller';
import { holdAnswer } from './holdAnswer';
import { startTwoCallers, type TwoCallers } from './twoCallers';

const GROUP = 'Viaje';

let callers: TwoCallers;
let line: Awaited<ReturnType<typeof openLine>>;
let users: TestUser[];
let ana: Caller;
let ben: Caller;
/** At the end of a line of her own. */
let eva: Caller;

const startEva = () => startCaller(line.origin, users[2] as TestUser, 'de');
const startBen = () => startCaller(callers.service.origin, users[1] as TestUser, 'fr');

beforeAll(async () => {
  callers = await startTwoCallers();
  const { service } = callers;
  ({ ana, ben } = callers);
  users = [...callers.users, await service.signUp('eva', { preferred_language: 'de' })];
  const [{ token }, ...members] = users as [TestUser, TestUser, TestUser];
  const body = { name: GROUP, member_ids: members.map(({ id }) => id) };
  await service.request('POST', '/api/groups', { token, body });
  line = await openLine(service.origin);
  eva = await startEva();
});

afterAll(async () => {
  // Some of them may have begun anew.
  await Promise.all([ben?.quit(), eva?.quit()]);
  await callers?.quit();
  line?.close();
});

afterEach(() => callers.service.endCalls());

const hangUp = async (caller: Caller) =>
  caller.press(await caller.callWindow(), caller.texts.call.endCall);

async function call(caller: Caller): Promise<void> {
  const { groups } = caller.texts;
  await caller.openSetup(GROUP, groups.call.groupCall);
  await caller.press(caller.main, groups.call.startCall);
}

const join = (caller: Caller) => caller.press(caller.main, caller.texts.groups.incomingCall.join);

/** Waits until these people, and nobody else, see each other in the call. */
async function areTogether(...people: Caller[]): Promise<void> {
  const count = String(people.length);
  for (const person of people) {
    const { participants_one: one, participants_other: several } = person.texts.groups.call;
    const window: Page = await person.callWindow();
    await window
      .getByText((people.length === 1 ? one : several).replace('{{count}}', count))
      .waitFor(PATIENCE);
  }
}

async function talk(starter = ana): Promise<void> {
  await call(starter);
  await Promise.all([ana, ben, eva].filter((person) => person !== starter).map(join));
  await areTogether(ana, ben, eva);
}

/** Nobody is left in the call, nor rings for it; each of them can call again. */
async function isOver(...people: Caller[]): Promise<void> {
  await Promise.all(people.map((person) => person.hasNoCallWindow()));
  await areFree(callers.service, ...users);
  for (const { main, texts } of people) {
    await expect
      .poll(() => main.getByRole('button', { name: texts.groups.incomingCall.join }).count())
      .toBe(0);
  }
}

describe('ends for everybody when', () => {
  it.each<[string, () => Promise<unknown>]>([
    ['its starter hangs up', () => hangUp(ana)],
    ['its starter closes the window', () => ana.closeCallWindow()],
    ['the service begins anew', () => callers.service.restart()],
  ])('%s', async (_cause, end) => {
    await talk();
    await end();
    await isOver(ana, ben, eva);
  });

  it('its starter hangs up before the service has let them in', async () => {
    const answer = await holdAnswer(ana.main, '/calls/group/join');
    await call(ana);
    await answer.isThere();
    await ana.press(ana.main, ana.texts.call.hangUp);
    await answer.arrive();
    await isOver(ana, ben, eva);
  });
});

describe('goes on for the others when somebody', () => {
  it.each<[string, () => Promise<unknown>, (() => Promise<unknown>)?]>([
    ['hangs up', () => hangUp(ben)],
    ['closes the window', () => ben.closeCallWindow()],
    ['signs out', () => ben.signOut(), () => ben.signIn()],
    [
      'is signed out from another computer',
      () => {
        const token = users[1]?.token;
        return callers.service.request('POST', '/api/sessions/close-others', { token, body: {} });
      },
      () => ben.signIn(),
    ],
    [
      'is gone without a word',
      async () => ben.kill(),
      async () => {
        await ben.quit();
        ben = await startBen();
      },
    ],
  ])('%s, and lets them back in', async (_how, leave, comeBack) => {
    await talk();
    await leave();
    await areTogether(ana, eva);
    await comeBack?.();
    await ben.hasNoCallWindow();
    await call(ben);
    await areTogether(ana, ben, eva);
    await hangUp(ana);
    await isOver(ana, ben, eva);
  });

  it('has started it, and is gone without a word', async () => {
    await talk(eva);
    eva.kill();
    await areTogether(ana, ben);
    await Promise.all([hangUp(ana), hangUp(ben)]);
    await isOver(ana, ben);
    await eva.quit();
    eva = await startEva();
  });

  it('has no network for good, but not for ten seconds', async () => {
    await talk();
    const evas = await eva.callWindow();
    line.set('cut');
    await evas.waitForTimeout(10_000);
    line.set('open');
    // Only who is back hears of it.
    await hangUp(ben);
    await areTogether(ana, eva);

    line.set('cut');
    await areTogether(ana);
    await eva.hasNoCallWindow();
    line.set('open');
    await hangUp(ana);
    await isOver(ana, ben, eva);
  });

  it('takes the call to another device', async () => {
    const other = await startBen();
    try {
      const { main, texts } = other;
      await main.getByRole('button', { name: GROUP }).first().waitFor();
      await call(ana);
      const ringing = main.getByRole('button', { name: texts.groups.incomingCall.join });
      await ringing.waitFor();
      await Promise.all([join(ben), join(eva)]);
      await ringing.waitFor({ state: 'detached' });
      await areTogether(ana, ben, eva);

      await call(other);
      await ben.hasNoCallWindow();
      await areTogether(ana, other, eva);
      await hangUp(other);
      await areTogether(ana, eva);
      await hangUp(ana);
      await isOver(ana, ben, eva, other);
    } finally {
      await other.quit();
    }
  });
});
