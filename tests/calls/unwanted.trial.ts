/*
 * Checks that nobody is heard or seen against their will after an interruption: a sleep, a crash
 * of the page or a lost connection. Each kind of conversation is combined with each such
 * situation, and the judgement is made at ben's side, by the voices and pictures that reach him.
 * Only ana's way to the service goes through a line that can be cut. The callers, the group and
 * the meeting are made once, and after each test both apps close their windows so that the next
 * can open new ones.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { openLine } from '../faults/line';
import { joinByCode } from '../meetings/entering';
import { type Caller, PATIENCE } from './caller';
import { startTwoCallers, type TwoCallers } from './twoCallers';

const GROUP = 'Viaje';

let callers: TwoCallers;
let line: Awaited<ReturnType<typeof openLine>>;
let ana: Caller;
let ben: Caller;
let code: string;

beforeAll(async () => {
  // Called while the callers are being started, which is how line gets its value before a test
  // uses it.
  const lineTo = async (origin: string) => {
    line = await openLine(origin);
    return line.origin;
  };
  // Ana's place is kept while she sleeps: what she sends on waking would be heard.
  callers = await startTwoCallers({ absenceLimitMs: 120_000 }, lineTo);
  ({ ana, ben } = callers);
  const { service, users } = callers;
  code = (await service.planMeeting(users[0])).meeting.join_code;
  const group = { name: GROUP, member_ids: [users[1].id] };
  await service.request('POST', '/api/groups', { token: users[0].token, body: group });
});
// Several tests leave windows open, and a crashed page cannot close itself. The main windows
// therefore do it, and then the service ends what is left.
afterEach(async () => {
  for (const { main } of [ana, ben]) {
    await main.evaluate(async () => {
      const { callWindow, meetingWindow } = Reflect.get(window, 'desktopApi');
      await Promise.all([callWindow.close(), meetingWindow.close()]);
    });
  }
  callers.service.endCalls();
});
afterAll(async () => {
  await callers?.quit();
  line?.close();
});

async function sleep(): Promise<void> {
  ana.fallAsleep();
  // Waited for in the window of ben, who stays awake. The 25 seconds are well below the 120 for
  // which the place of ana is kept.
  await ben.main.waitForTimeout(25_000);
  await ana.wakeUp();
}

type Windows = readonly [anas: Page, bens: Page];

/** Ways to talk with each other, and the names of the buttons that silence the person and hide them. */
const KINDS: [string, () => Promise<Windows>, () => string[]][] = [
  [
    'an audio call',
    async () => {
      await ana.openSetup('ben');
      await ana.press(ana.main, ana.texts.call.callTo.replace('{{name}}', 'ben'));
      const anas = await ana.callWindow();
      await ben.press(ben.main, ben.texts.incomingCall.accept);
      return [anas, await ben.callWindow()];
    },
    () => [ana.texts.call.mute],
  ],
  [
    'a video call',
    async () => {
      await ana.openSetup('ben', ana.texts.chat.videoCall);
      await ana.press(ana.main, ana.texts.call.videoCallTo.replace('{{name}}', 'ben'));
      const anas = await ana.callWindow();
      await ben.press(ben.main, ben.texts.incomingCall.accept);
      return [anas, await ben.callWindow()];
    },
    () => [ana.texts.call.mute, ana.texts.call.videoOff],
  ],
  [
    'the call of a group',
    async () => {
      await ana.openSetup(GROUP, ana.texts.groups.call.groupCall);
      await ana.press(ana.main, ana.texts.groups.call.startCall);
      await ben.press(ben.main, ben.texts.groups.incomingCall.join);
      // No order between the two windows is needed here: both people have already pressed.
      return [await ana.callWindow(), await ben.callWindow()];
    },
    () => [ana.texts.call.mute, ana.texts.call.videoOff],
  ],
  [
    'a meeting',
    async () => [await joinByCode(ana, code), await joinByCode(ben, code)],
    () => [ana.texts.meetings.prejoin.microphone, ana.texts.meetings.prejoin.camera],
  ],
];

const SITUATIONS: [string, (anas: Page, buttons: string[]) => Promise<unknown>][] = [
  ['has opened her laptop again', sleep],
  [
    'comes back after a crash of the page',
    async (anas) => {
      const session = await anas.context().newCDPSession(anas);
      // The page dies before it can answer the command, so an error from it is expected and says
      // nothing.
      await session.send('Page.crash').catch(() => {});
    },
  ],
  [
    'presses the buttons while the connection is made anew',
    async (anas, buttons) => {
      line.set('cut');
      await anas.waitForTimeout(10_000);
      line.set('open');
      // Half a second after the line is back, the connection is still being made. A press must
      // count even then and not be undone when it is ready.
      await anas.waitForTimeout(500);
      for (const name of buttons) await ana.press(anas, name);
    },
  ],
];

// Four kinds and three situations make twelve tests. The buttons are given as a function because
// this table is built before ana exists.
it.each(
  KINDS.flatMap(([kind, talk, buttons]) =>
    SITUATIONS.map(([what, happens]) => [kind, what, talk, buttons, happens] as const),
  ),
)('in %s nobody hears or sees who %s', async (_kind, _what, talk, buttons, happens) => {
  const [anas, bens] = await talk();
  // A kind with a camera button has two names, an audio call only one, and there no pictures are
  // counted.
  const hasPictures = buttons().length > 1;
  const isHeard = async () => (await ben.voicesIn(bens)).length > 0;
  // He must have been heard before, or the silence afterwards would prove nothing.
  await expect.poll(isHeard, PATIENCE).toBe(true);
  if (hasPictures) await ben.sees(bens, 2);
  await happens(anas, buttons());
  // What had been said before is still heard for a moment. Coming back takes some seconds.
  await expect.poll(isHeard, PATIENCE).toBe(false);
  // Asked twelve times without polling: a single moment in which a voice comes back is enough to
  // fail.
  for (let seconds = 0; seconds < 12; seconds += 1) expect(await isHeard()).toBe(false);
  if (hasPictures) await ben.sees(bens, 1);
  // Silent, but not gone.
  expect(anas.isClosed()).toBe(false);
});

it('ends a shared window with the sleep, too', async () => {
  const { screenShare } = ana.texts.call;
  const anas = await joinByCode(ana, code);
  const bens = await joinByCode(ben, code);
  await ana.press(anas, screenShare.start);
  const picker = anas.getByRole('dialog', { name: screenShare.title });
  await picker.getByRole('button', { name: 'Tavio' }).first().click();
  // Two cameras and the shared window make 3. After the sleep only ben's own picture is left, and
  // the camera of ana, turned on by hand, brings back just one.
  await ben.sees(bens, 3);
  await sleep();
  await ben.sees(bens, 1);
  await ana.press(anas, ana.texts.meetings.prejoin.camera);
  await ben.sees(bens, 2);
  await anas.getByRole('button', { name: screenShare.start, exact: true }).waitFor();
});
