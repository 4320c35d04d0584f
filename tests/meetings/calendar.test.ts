/*
 * Plans, moves, calls off, joins and answers meetings in the application's calendar, and checks
 * the outcome on the service as well as on the page. One application, signed in as ana, serves the
 * tests in their order until the last one quits it, while ben acts through plain requests to the
 * service. `drag` turns days and hours into places on the grid and leaves the mouse button down,
 * so that each test decides how the drag ends. `readMeeting` turns the service's times back into a
 * weekday and hours. The room that the second test opens is the one the third goes on in.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import texts from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { startTavio, type Tavio } from '../tavio';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const { call, common, login, meetings, tabs } = texts;
const { actions, calendar, composer, details, rsvp, share } = meetings;
const TITLE = 'Inventario';
const EMAIL = 'eva@correo.example';
const MEETINGS = '/api/scheduled-meetings';
/**
 * The height of one hour in the grid. It must agree with the calendar's own, or each drag lands on
 * another hour.
 */
const HOUR_PX = 48;

let service: TestService;
let tavio: Tavio;
let page: Page;
let ana: TestUser;
let ben: TestUser;

beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana', { preferred_language: 'es' });
  ben = await service.signUp('ben');
  const contact = { userId: ben.id };
  await service.request('POST', '/api/contacts', { token: ana.token, body: contact });
  tavio = await startTavio({ apiOrigin: service.origin });
  page = await tavio.page();
  await page.getByLabel(login.email, { exact: true }).fill(ana.email);
  await page.getByLabel(login.password, { exact: true }).fill(ana.password);
  await button(login.loginButton).click();
  await page.getByRole('link', { name: tabs.meetings, exact: true }).first().click();
});

afterAll(async () => {
  await tavio?.quit();
  await service?.close();
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * The name isn't matched exactly, so whatever the calendar says after the title and its full stop
 * may change when the meeting moves.
 */
const block = () => page.getByRole('button', { name: `${TITLE}.` });

async function drag(from: Place, to: Place): Promise<void> {
  await page.mouse.move(...(await pointAt(from)));
  await page.mouse.down();
  // Moves in five steps, so that the page sees a movement and not a single jump. The caller ends
  // it with `mouse.up`, or gives it up with Escape first.
  await page.mouse.move(...(await pointAt(to)), { steps: 5 });
}

/** A day, from 0 for Monday, and an hour. */
type Place = [day: number, hour: number];

async function pointAt([day, hour]: Place): Promise<[number, number]> {
  const columns = await page.locator('.time-grid-columns').boundingBox();
  if (!columns) throw new Error('There is no calendar');
  const { x, y, width } = columns;
  // Aims at the middle of the day's column: in a grid 700 pixels wide, day 1 lies 150 pixels from
  // the left, and hour 10.5 lies 504 pixels from the top.
  return [x + ((day + 0.5) * width) / 7, y + hour * HOUR_PX];
}

/** As another device of a person sees it: its day, its start and its end. */
async function readMeeting() {
  const listed = await service.request('GET', MEETINGS, { token: ana.token });
  const meeting = listed.body.data.meetings.find(({ title }: { title: string }) => title === TITLE);
  const [start, end] = [new Date(meeting.starts_at), new Date(meeting.ends_at)];
  // The first five characters of the local time: `14:00:00 GMT…` gives `14:00`.
  const [from, to] = [start, end].map((time) => time.toTimeString().slice(0, 5));
  // `getDay` counts from 0 for Sunday, but a `Place` from 0 for Monday: what is drawn on day 1, a
  // Tuesday, reads as `2` here.
  return { id: meeting.id, status: meeting.status, when: `${start.getDay()} ${from}–${to}` };
}

it('plans a meeting with others, moves it, and calls it off', async () => {
  // Days to come, whatever day it is.
  await button(calendar.next).click();
  // The drag may begin only when the next week is on the screen; the hint shows that it is, and
  // that no meeting is in the way.
  await page.getByText(meetings.emptyWeekHint).waitFor();
  await drag([1, 10], [1, 11]);
  await page.mouse.up();
  await page.getByLabel(composer.title, { exact: true }).fill(TITLE);
  const start = page.getByLabel(composer.start, { exact: true });
  const planned = await start.inputValue();
  // The day comes first in the person's language, whatever the engine's own is.
  await start.focus();
  await page.keyboard.type('28');
  // Just the day may change: `-14T10:00` becomes `-28T10:00`.
  expect(await start.inputValue()).toBe(planned.replace(/-\d\dT/, '-28T'));
  // Back to the planned day, since the steps below expect the meeting on the Tuesday that was
  // drawn.
  await start.fill(planned);
  // By the name beside the box, with a hand that moves meanwhile.
  const name = page.locator('label').getByText('ben', { exact: true });
  // Pressed 2 pixels into the name and let go at 16: a movement of 14 pixels must still tick the
  // box.
  const [sourcePosition, targetPosition] = [2, 16].map((x) => ({ x, y: 8 }));
  await name.dragTo(name, { sourcePosition, targetPosition });
  await page.getByPlaceholder('@').fill(EMAIL);
  await button(common.add).click();
  const chat = page.getByRole('radiogroup', { name: composer.chatControl });
  await chat.getByRole('radio', { name: composer.translationControlOrganizer }).check();
  await button(composer.create).click();

  await button(share.copyAll).click();
  await button(share.copied).waitFor();
  await page.getByText(EMAIL).waitFor();
  const { id, when } = await readMeeting();
  expect(when).toBe('2 10:00–11:00');
  const answer = { response: 'accepted' };
  await service.request('POST', `${MEETINGS}/${id}/rsvp`, { token: ben.token, body: answer });
  const row = page.locator('.meeting-participant').filter({ hasText: 'ben' });
  // The answer went to the service from elsewhere, and the open page has to show it without being
  // loaded again.
  await row.getByText(rsvp.accepted).waitFor();

  await button(common.back).click();
  // Given up with Escape before the button is let go, so the meeting has to stay where it is. Had
  // it moved, the same drag below would begin on an empty place.
  await drag([1, 10.5], [3, 14.5]);
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await drag([1, 10.5], [3, 14.5]);
  await page.mouse.up();
  // Taken hold of at 10:30 and let go two days and four hours later, so the whole meeting moves
  // from `2 10:00–11:00` to here.
  await expect.poll(async () => (await readMeeting()).when).toBe('4 14:00–15:00');
  // 14.95 is 14:57, some 2 pixels above the lower edge of the block. Held there, just the end
  // moves, to 15:30, and the start stays.
  await drag([3, 14.95], [3, 15.5]);
  await page.mouse.up();
  await expect.poll(async () => (await readMeeting()).when).toBe('4 14:00–15:30');
  // The first press moves the whole meeting up by a quarter of an hour, to 13:45–15:15; the second
  // moves only its end down again, to 15:30.
  await block().press('Alt+ArrowUp');
  await block().press('Alt+Shift+ArrowDown');
  await expect.poll(async () => (await readMeeting()).when).toBe('4 13:45–15:30');

  await block().press('Enter');
  await button(actions.cancel).click();
  await page.getByRole('dialog').getByText(details.cancelMessage).waitFor();
  // Looked for within the dialog, as the button that opened it has the same name.
  await page.getByRole('dialog').getByRole('button', { name: actions.cancel }).click();
  await page.getByText(TITLE).last().waitFor();
  expect((await readMeeting()).status).toMatch(/cancel/);
});

it('makes a meeting once, and leads into it, when the answers of the service get lost', async () => {
  await page.evaluate(() => {
    const ask = window.fetch;
    window.fetch = async (address, options) => {
      // The request does reach the service and is carried out; it is just its answer that the page
      // never gets.
      const answer = await ask(address, options);
      // Matches the making of a planned meeting and of an instant one, where the dot stands for
      // the slash. Paths that go on otherwise, such as an answer to an invitation, get through.
      const isLost =
        options?.method === 'POST' && /scheduled-meetings(.instant)?$/.test(`${address}`);
      if (isLost) throw new TypeError('Failed to fetch');
      return answer;
    };
  });
  const count = async (wanted: string) => {
    const listed = await service.request('GET', MEETINGS, { token: ana.token });
    return listed.body.data.meetings.filter(({ title }: { title: string }) => title === wanted)
      .length;
  };
  await page.getByRole('link', { name: tabs.meetings, exact: true }).first().click();
  await button(actions.new).click();
  await page.getByLabel(composer.title, { exact: true }).fill('Reparto');
  await page.getByRole('checkbox', { name: 'ben' }).check();
  await button(composer.create).click();
  await button(share.copyAll).waitFor();
  // The person sees no error, and the service has one meeting and not two, even though the page
  // couldn't know that its request had worked.
  expect([
    await page.getByText(meetings.errors.createFailed).count(),
    await count('Reparto'),
  ]).toEqual([0, 1]);
  await button(common.back).click();
  await button(actions.meetNow).click();
  const room = await tavio.page('meetingWindow');
  await room.getByText(actions.meetNowTitle).first().waitFor();
  expect(await count(actions.meetNowTitle)).toBe(1);
});

it('goes on in the main window with what was begun in the chat of the room', async () => {
  const room = await tavio.page('meetingWindow');
  const field = (at: Page) => at.getByRole('textbox', { name: call.chat.placeholder });
  await room.getByRole('button', { name: call.chat.hint, exact: true }).click();
  // Written but not sent, so it is a draft that has to go over to the main window.
  await field(room).fill('Hasta lue');
  // Waiting begins before the click, because the window can close at once.
  const end = room.waitForEvent('close');
  // The window can be gone before the press is over.
  await room
    .getByRole('button', { name: call.hangUp, exact: true })
    .click()
    .catch(() => {});
  await end;
  await page.getByText(actions.meetNowTitle).first().click();
  await expect.poll(() => field(page).inputValue()).toBe('Hasta lue');
});

it('lets the computer rest on each screen, also while a meeting goes on', async () => {
  const body = { title: 'Ahora', duration_minutes: 60 };
  // Lasts an hour, so it is still going on while each screen is looked at.
  await service.request('POST', `${MEETINGS}/instant`, { token: ana.token, body });
  for (const name of [tabs.meetings, tabs.actas, tabs.contacts, tabs.account, tabs.calls]) {
    await page.getByRole('link', { name, exact: true }).first().click();
    // Until the running meeting is shown, the count could reach 0 too early, without whatever the
    // meeting itself sets moving.
    if (name === tabs.meetings) await page.getByRole('button', { name: 'Ahora' }).first().waitFor();
    const countAnimations = () => page.evaluate(() => document.getAnimations().length);
    // Short transitions may end first; an endless animation would keep the count above 0 until the
    // time is up.
    await expect.poll(countAnimations, { timeout: 30_000 }).toBe(0);
  }
});

it('sends an answer that was given just before the end of the application', async () => {
  // `setHours` returns milliseconds. From the last midnight and for 24 hours, the meeting is on
  // the present day whatever the hour of the test.
  const starts_at = new Date().setHours(0, 0, 0, 0);
  const body = { title: 'Puente', starts_at, ends_at: starts_at + 24 * 3_600_000 };
  const invite_users = [ana.id];
  const made = await service.request('POST', MEETINGS, {
    token: ben.token,
    body: { ...body, invite_users },
  });
  await page.getByRole('link', { name: tabs.meetings, exact: true }).first().click();
  await page.getByRole('main').getByRole('button', { name: 'Puente' }).click();
  await button(rsvp.accepted).click();
  // Follows the click at once, without waiting for a sign on the page that the answer has gone
  // out.
  await tavio.quit();
  const path = `${MEETINGS}/${made.body.data.meeting.id}`;
  // Asked with ana's token, so `my_response` is her answer and not that of ben, who made the
  // meeting.
  const read = await service.request('GET', path, { token: ana.token });
  expect(read.body.data.meeting.my_response).toBe('accepted');
});
