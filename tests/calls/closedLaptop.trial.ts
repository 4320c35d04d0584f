import { defineInterface } from 'dbus-native';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, it, vi } from 'vitest';
import { LOGIN_SERVICE } from '../../shell/desktop/power';
import { startTestBus, type TestBus } from '../../shell/desktop/testBus';
import { joinByCode } from '../meetings/entering';
import type { Caller } from './caller';
import { startTwoCallers, type TwoCallers } from './twoCallers';

const login = defineInterface({
  name: `${LOGIN_SERVICE}.Manager`,
  signals: { PrepareForSleep: { args: { isBeginning: 'b' } } },
});

let bus: TestBus;
let callers: TwoCallers;

beforeAll(async () => {
  bus = await startTestBus();
  await bus.offer(LOGIN_SERVICE, { '/org/freedesktop/login1': [login] });
  vi.stubEnv('DBUS_SYSTEM_BUS_ADDRESS', bus.address);
});

afterAll(async () => {
  vi.unstubAllEnvs();
  await bus?.stop();
});

beforeEach(async () => {
  callers = await startTwoCallers();
});

afterEach(() => callers?.quit());

/** For two seconds. The pages are to be asked for anew then. */
async function closeLaptops(people: Caller[]): Promise<void> {
  // Like all of an engine's lines, that of this driver ends as soon as the engine hears of it.
  const heard = people.map(
    ({ main }) => new Promise((resolve) => main.context().browser()?.once('disconnected', resolve)),
  );
  login.emit.PrepareForSleep?.(true);
  await Promise.all(heard);
  for (const person of people) person.fallAsleep();
  await new Promise((resolve) => setTimeout(resolve, 2000));
  await Promise.all(people.map((person) => person.wakeUp()));
  login.emit.PrepareForSleep?.(false);
}

async function meet({ ana, ben, service, users }: TwoCallers): Promise<void> {
  const { meeting } = await service.planMeeting(users[0], { translation_enabled: true });
  for (const person of [ana, ben]) await joinByCode(person, meeting.join_code);
}

async function call({ ana, ben }: TwoCallers): Promise<void> {
  await ana.openSetup('ben', ana.texts.chat.videoCall);
  await ana.press(ana.main, ana.texts.call.videoCallTo.replace('{{name}}', 'ben'));
  await ben.press(ben.main, ben.texts.incomingCall.accept);
}

/** The names of the buttons that turn microphone and camera on. */
function deviceButtons({ call, meetings }: Caller['texts'], role: string): string[] {
  const { microphone, camera } = meetings.prejoin;
  return role === 'callWindow' ? [call.unmute, call.videoOn] : [microphone, camera];
}

it.each([
  ['a meeting', 'meetingWindow', meet],
  ['a video call', 'callWindow', call],
])('who closes the laptop in %s hears and sees the others again', async (_where, role, begin) => {
  const people = [callers.ana, callers.ben];
  const forEach = (act: (person: Caller, window: Page) => Promise<unknown>) =>
    Promise.all(people.map(async (person) => act(person, await person.window(role))));
  const areTogether = () =>
    forEach((person, window) =>
      Promise.all([person.hears(window, 10, 100), person.sees(window, 2)]),
    );
  await begin(callers);
  await areTogether();
  await closeLaptops(people);
  // After a sleep nobody is heard or seen before they want it.
  await forEach(async (person, window) => {
    for (const name of deviceButtons(person.texts, role)) await person.press(window, name);
  });
  await areTogether();
});
