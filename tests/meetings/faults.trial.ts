import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { type Caller, startCaller } from '../calls/caller';
import { startTwoCallers, type TwoCallers } from '../calls/twoCallers';
import { message } from '../chatMessages';
import { openLine } from '../faults/line';
import { closeWindow, joinByCode } from './entering';

/** Whoever is gone without a word keeps their place for 20 s; their own window hopes for a minute. */
const PATIENCE = { timeout: 90_000, interval: 200 };
const DRAFT = 'Lo miro y os digo';

let callers: TwoCallers;
let line: Awaited<ReturnType<typeof openLine>>;
let ana: Caller;
let ben: Caller;
let code: string;
let anasRoom: Page;
let bensRoom: Page;

beforeAll(async () => {
  callers = await startTwoCallers({}, async (origin) => {
    line = await openLine(origin);
    return line.origin;
  });
  ({ ana, ben } = callers);
  const settings = { translation_enabled: true };
  const { meeting } = await callers.service.planMeeting(callers.users[0], settings);
  code = meeting.join_code;
  bensRoom = await joinByCode(ben, code);
  await ben.press(bensRoom, ben.texts.call.chat.hint);
});

afterAll(async () => {
  // She may have begun anew.
  await ana?.quit();
  await callers?.quit();
  line?.close();
});

/** Both are there, and Ana has begun to write something. */
beforeEach(async () => {
  anasRoom = await joinByCode(ana, code);
  await together();
  await beginToWrite();
});

const field = (room: Page) => room.locator('textarea:visible');
/** The window can be gone before the press is over. */
const pressLast = (name: string) => ana.press(anasRoom, name).catch(() => {});
const isOut = () => expect.poll(() => anasRoom.isClosed(), PATIENCE).toBe(true);

async function beginToWrite(): Promise<void> {
  await ana.press(anasRoom, ana.texts.call.chat.hint);
  await field(anasRoom).fill(DRAFT);
}

async function loseNetwork(state: 'cut' | 'deaf', ms: number): Promise<void> {
  line.set(state);
  await anasRoom.waitForTimeout(ms);
  await anasRoom.getByText(ana.texts.meetings.room.reconnecting).waitFor();
  line.set('open');
}

async function together(): Promise<void> {
  await Promise.all([ana.sees(anasRoom, 2), ben.sees(bensRoom, 2)]);
  await Promise.all([ana.hears(anasRoom, 10, 100), ben.hears(bensRoom, 10, 100)]);
}

/** Also no picture of hers stands still there. */
async function isBenAlone(): Promise<void> {
  const { common, meetings } = ben.texts;
  const alone = common.labelAndValue
    .replace('{{label}}', meetings.details.participants)
    .replace('{{value}}', '1');
  await bensRoom.getByText(alone).waitFor(PATIENCE);
  await expect.poll(() => bensRoom.locator('video').count(), PATIENCE).toBe(1);
}

it.each<[string, () => unknown]>([
  ['the service restarts', () => callers.service.restart()],
  [
    'the line breaks once more while her voice and picture are sent again',
    async () => {
      await callers.service.restart();
      await anasRoom.waitForTimeout(3000);
      await callers.service.restart();
    },
  ],
  ['the network is gone for ten seconds', () => loseNetwork('cut', 10_000)],
  [
    'the network is gone while her camera opens',
    async () => {
      await pressLast(ana.texts.call.hangUp);
      await isOut();
      anasRoom = await joinByCode(ana, code);
      await loseNetwork('cut', 10_000);
      await beginToWrite();
    },
  ],
  // So long does it take to notice.
  ['the network takes everything and answers nothing', () => loseNetwork('deaf', 30_000)],
])('goes on when %s', async (_fault, strike) => {
  await strike();
  await anasRoom.getByText(ana.texts.meetings.room.reconnecting).waitFor({ state: 'detached' });
  await together();
  expect(await field(anasRoom).inputValue()).toBe(DRAFT);
  await pressLast(ana.texts.call.hangUp);
  await Promise.all([isBenAlone(), isOut()]);
});

it('leaves who has lost the network what they wrote, and sends it once that is back', async () => {
  line.set('cut');
  await isBenAlone();
  await anasRoom.getByText(ana.texts.meetings.room.disconnected).waitFor(PATIENCE);
  expect(await field(anasRoom).inputValue()).toBe(DRAFT);
  line.set('open');
  const send = async () => {
    await field(anasRoom).press('Enter');
    return field(anasRoom).inputValue();
  };
  await expect.poll(send, PATIENCE).toBe('');
  await message(bensRoom, DRAFT).waitFor();
  await pressLast(ana.texts.common.back);
  await isOut();
});

it('follows who comes in from another computer', async () => {
  const other = await startCaller(callers.service.origin, callers.users[0], 'es');
  const otherRoom = await joinByCode(other, code);
  await anasRoom.getByText(ana.texts.meetings.room.replacedByAnotherDevice).waitFor();
  await field(anasRoom).press('Enter');
  await other.press(otherRoom, ana.texts.call.chat.hint);
  await Promise.all([otherRoom, bensRoom].map((room) => message(room, DRAFT).first().waitFor()));
  await pressLast(ana.texts.common.back);
  await isOut();
  await Promise.all([other.sees(otherRoom, 2), ben.sees(bensRoom, 2)]);
  await other.quit();
  await isBenAlone();
});

it.each<[string, () => unknown]>([
  ['closes the window', () => closeWindow(ana)],
  [
    'closes the window while sharing another',
    async () => {
      const { screenShare } = ana.texts.call;
      await ana.press(anasRoom, screenShare.start);
      const picker = anasRoom.getByRole('dialog', { name: screenShare.title });
      await picker.getByRole('button', { name: 'Tavio' }).first().click();
      await ben.sees(bensRoom, 3);
      await closeWindow(ana);
    },
  ],
])('leaves nobody behind of who %s', async (_end, leave) => {
  await leave();
  await Promise.all([isBenAlone(), isOut()]);
});

it.each<[string, () => unknown]>([
  [
    'signs out',
    async () => {
      await ana.main.getByRole('link', { name: ana.texts.tabs.account }).click();
      await ana.press(ana.main, ana.texts.account.sections.logout);
    },
  ],
  [
    'is signed out from another computer',
    () => {
      const [{ token }] = callers.users;
      return callers.service.request('POST', '/api/sessions/close-others', { token, body: {} });
    },
  ],
  ['is gone without a word', () => ana.kill()],
])('leaves nobody behind of who %s, and lets them come again', async (_end, leave) => {
  await leave();
  await Promise.all([isBenAlone(), isOut()]);
  await ana.quit();
  ana = await startCaller(line.origin, callers.users[0], 'es');
});
