import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { Caller } from '../calls/caller';
import { startTwoCallers, type TwoCallers } from '../calls/twoCallers';
import { choose, message } from '../chatMessages';
import { closeWindow, joinByCode, openMeetings } from './entering';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const PICTURE = fileURLToPath(new URL('../camera/person.png', import.meta.url));

let callers: TwoCallers;
let ana: Caller;
let ben: Caller;
let bensRoom: Page;

/** Ana leads a meeting in her main window, and Ben has a window for it. */
beforeAll(async () => {
  callers = await startTwoCallers();
  ({ ana, ben } = callers);
  const { actions } = ana.texts.meetings;
  await openMeetings(ana);
  await ana.press(ana.main, actions.meetNow);
  await ana.main.getByRole('button', { name: ana.texts.call.hangUp }).waitFor();
  const [{ token }] = callers.users;
  const listed = await callers.service.request('GET', '/api/scheduled-meetings', { token });
  const { join_code } = listed.body.data.meetings.find(
    ({ title }: { title: string }) => title === actions.meetNowTitle,
  );
  bensRoom = await joinByCode(ben, join_code);
});

afterAll(() => callers?.quit());

it('shows everybody the window that one of them shares, until that ends', async () => {
  const { screenShare } = ana.texts.call;
  await ben.sees(bensRoom, 2);
  await ana.press(ana.main, screenShare.start);
  const picker = ana.main.getByRole('dialog', { name: screenShare.title });
  await picker.getByRole('button', { name: 'Tavio' }).click();
  await ben.sees(bensRoom, 3);
  await ana.press(ana.main, screenShare.stop);
  await ben.sees(bensRoom, 2);
});

it('carries what people write to each other beside the pictures', async () => {
  const { chat } = ana.texts.call;
  const field = (page: Page) => page.locator('textarea:visible');
  const write = async (page: Page, text: string) => {
    await field(page).fill(text);
    await field(page).press('Enter');
  };
  await ana.press(ana.main, chat.hint);
  await write(ana.main, '¿Empezamos?');
  await ben.press(bensRoom, ben.texts.call.chat.unread_one.replace('{{count}}', '1'));
  await choose(bensRoom, '¿Empezamos?', ben.texts.chat.contextMenu.reply);
  await write(bensRoom, 'Oui, tout de suite');
  await message(ana.main, 'Oui, tout de suite').getByText('¿Empezamos?').waitFor();

  await choose(ana.main, '¿Empezamos?', chat.edit);
  await write(ana.main, '¿Seguimos?');
  await message(bensRoom, '¿Seguimos?').getByText(ben.texts.call.chat.edited).waitFor();
  await choose(ana.main, 'Oui, tout de suite', chat.remove);
  await message(bensRoom, 'Oui, tout de suite').waitFor({ state: 'detached' });

  await bensRoom.locator('input[type=file]').setInputFiles(PICTURE);
  const { image } = ana.texts.chat.messageTypes;
  await ana.main.getByRole('log').getByRole('button', { name: image }).locator('img').waitFor();
  const plan = { name: 'plan.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') };
  await bensRoom.locator('input[type=file]').setInputFiles(plan);
  await message(ana.main, 'plan.pdf').waitFor();

  await field(ana.main).fill('Luego os cuento');
  await ana.press(ana.main, chat.hint);
  await ana.press(ana.main, chat.hint);
  expect(await field(ana.main).inputValue()).toBe('Luego os cuento');
});

it('lets who leads the meeting have somebody lead it, too', async () => {
  const { people } = ana.texts.call;
  await ana.press(ana.main, people.hint);
  await ana.press(ana.main, people.closeChat);
  await ana.main.getByText(people.muted).waitFor();
  await ana.press(ana.main, people.promote);
  await ana.main.getByText(people.copresenter).waitFor();
  await ben.press(bensRoom, ben.texts.call.people.hint);
  await bensRoom.getByText(ben.texts.call.people.organizer).waitFor();
});

it('leaves nothing to see of who closes the window', async () => {
  await closeWindow(ben);
  await ana.main.getByText(`${ana.texts.meetings.details.participants}: 1`).waitFor();
  await expect.poll(() => ana.main.locator('video').count()).toBe(1);
});
