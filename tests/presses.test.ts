import type { Locator, Page, Request } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../service/testing';
import { type Caller, startCaller } from './calls/caller';
import { closeWindow, openMeetings } from './meetings/entering';

interface WatchedPage extends Window {
  /** The names of the controls that the present double click or held key has pressed. */
  pressed: string[];
  /** Whether anything has been clicked, also what the rule for presses holds back. */
  isClicked: boolean;
}
declare const window: WatchedPage & typeof globalThis;

const PRESSES = 16;
const DAY_MS = 86_400_000;

let service: TestService;
let user: TestUser;
let ana: Caller;

beforeAll(async () => {
  service = await startTestService({ sampleWorld: true });
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  ana = await startCaller(service.origin, user, 'es');
});

afterAll(async () => {
  await ana?.quit();
  await service?.close();
});

it('presses with a finger what lies below that which shows only under the pointer', async () => {
  const { main, press, texts } = ana;
  await main.evaluate(watchPresses);
  /** On what shows at the right end of a row. */
  const tapOn = (row: string, hasText?: string) =>
    tap(main.locator(row, { hasText }).locator('[data-revealed]').last());
  const saying = (text: string) => [expect.stringContaining(text)];

  await main.getByRole('link', { name: texts.tabs.contacts }).click();
  expect(await tapOn('.contact-row', 'Omar')).toEqual(saying('Omar'));
  expect(await tapOn('.conversation-item', 'Marta Ruiz')).toEqual(saying('Marta Ruiz'));
  expect(await tapOn('.message-bubble')).toEqual([]);

  const startsAt = new Date().setHours(12, 0, 0, 0) + 7 * DAY_MS;
  await service.planMeeting(user, { starts_at: startsAt, ends_at: startsAt + 7_200_000 });
  await openMeetings(ana);
  await press(main, texts.meetings.calendar.next);
  expect(await tapOn('.meeting-block', 'Plan')).toEqual(saying('Plan'));
});

it('does nothing twice in a call for who double-clicks everything and holds keys too long', async () => {
  const { texts, main } = ana;
  await ana.openSetup('Chloé Martin');
  await main.getByRole('dialog').getByRole('button', { name: texts.chat.call }).click();
  const page = await ana.callWindow();
  await page.getByRole('button', { name: texts.call.mute, exact: true }).waitFor();
  expect(await pressAround(page, 7)).toEqual([]);
  await ana.closeCallWindow();
});

it('nor in a meeting', async () => {
  const { texts, main } = ana;
  await openMeetings(ana);
  await ana.press(main, texts.meetings.actions.meetNow);
  const page = await ana.window('meetingWindow');
  await page.getByRole('button', { name: texts.call.hangUp }).waitFor();
  expect(await pressAround(page, 8)).toEqual([]);
  await closeWindow(ana);
});

it.each([
  ['contacts', 0],
  ['meetings', 1],
  ['recordings', 2],
  ['calls', 3],
  ['telephones', 4],
  ['the account', 5],
])('nor among %s', async (_, place) => {
  const { main, closeCallWindow } = ana;
  /** To the beginning of the screen, whatever lies above it. */
  const goBack = async () => {
    await closeCallWindow();
    for (let times = 0; times < 4; times += 1) await main.keyboard.press('Escape');
    await main.locator('.sidebar-entry').nth(place).click();
  };
  expect(await pressAround(main, place + 1, goBack)).toEqual([]);
});

/** With a finger, in whose place there was no pointer before. Answers the names of what that has pressed. */
async function tap(on: Locator): Promise<string[]> {
  const page = on.page();
  await on.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await on.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await page.mouse.move(0, 0);
  await page.evaluate(() => {
    window.pressed = [];
    window.isClicked = false;
  });
  const engine = await page.context().newCDPSession(page);
  await engine.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
  await engine.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.waitForFunction(() => window.isClicked);
  await engine.detach();
  return page.evaluate(() => window.pressed);
}

/** Answers what one double click, or one key that was held, has done more than once. */
async function pressAround(page: Page, seed: number, goBack = async () => {}): Promise<string[]> {
  const random = randomFrom(seed);
  const changes: string[] = [];
  const noteChange = (request: Request) => {
    const change = `${request.method()} ${request.url()} ${request.postData()}`;
    if (!change.startsWith('GET')) changes.push(change);
  };
  await page.evaluate(watchPresses);
  page.on('request', noteChange);
  const problems: string[] = [];
  for (let count = 0; count < PRESSES; count += 1) {
    if (count % 8 === 0) await goBack();
    const control = await page.evaluate(findControl, random());
    if (!control) continue;
    changes.length = 0;
    const isKey = random() < 0.4;
    if (isKey) await holdEnter(page);
    else await doubleClick(page, control, 200 * random());
    await page.waitForTimeout(100);
    const pressed = await page.evaluate(() => window.pressed);
    const twice = changes.filter((one, index) => changes.indexOf(one) !== index);
    if (pressed.length < 2 && twice.length === 0) continue;
    const kind = isKey ? 'held on' : 'double click on';
    problems.push([kind, control.name, ...pressed, ...twice].join(' > '));
  }
  page.off('request', noteChange);
  return problems;
}

async function doubleClick(page: Page, { x, y }: { x: number; y: number }, pauseMs: number) {
  await page.mouse.move(x, y);
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
    if (clickCount === 1) await page.waitForTimeout(pauseMs);
  }
}

/** As the engine tells of a key that stays down. */
async function holdEnter(page: Page): Promise<void> {
  for (let times = 0; times < 8; times += 1) {
    await page.keyboard.down('Enter');
    await page.waitForTimeout(30);
  }
  await page.keyboard.up('Enter');
}

/** Runs in the page: hears what the rule for presses lets through, and who takes the focus from a field. */
function watchPresses(): void {
  if (window.pressed) return;
  window.pressed = [];
  const nameOf = (element: Element | null) =>
    element?.getAttribute('aria-label') ?? element?.textContent?.slice(0, 30) ?? '';
  const { documentElement: page } = document;
  window.addEventListener('click', () => Object.assign(window, { isClicked: true }), true);
  page.addEventListener('click', note, true);
  window.addEventListener('mousedown', watchFocus, true);

  function note({ target }: Event): void {
    const control = (target as Element).closest('button, a, label, input, select, [role=option]');
    // A click on a label is followed by that of its field, and one to attach something by a file's.
    const isAgain =
      control?.matches('label *, [id], [type=file]') && control.matches('input, select');
    if (control && !isAgain && !control.closest('[data-steps], [data-device]'))
      window.pressed.push(nameOf(control));
  }

  function watchFocus({ detail, target }: MouseEvent): void {
    const field = document.activeElement;
    if (detail < 2 || !field?.matches('input, textarea') || field.contains(target as Node)) return;
    setTimeout(() => {
      const isLost = field.isConnected && document.activeElement !== field;
      if (isLost)
        window.pressed.push(`${nameOf(field)} loses the focus`, nameOf(target as Element));
    });
  }
}

/** Runs in the page: gives the focus to one that lies open to the pointer. */
function findControl(which: number) {
  window.pressed = [];
  const all = 'main :is(button, a, label), dialog :is(button, label), [role=menuitem]';
  const found = [...document.querySelectorAll<HTMLButtonElement>(all)].filter((control) => {
    const { x, y, width, height } = control.getBoundingClientRect();
    const isOpen = control.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    // Nobody signs out, closes their account or leaves the application.
    const leaves = control.matches('.button-danger, [target=_blank], :has(.lucide-log-out)');
    return isOpen && !leaves && !control.disabled;
  });
  const control = found[Math.floor(which * found.length)];
  if (!control) return undefined;
  control.focus();
  const { x, y, width, height } = control.getBoundingClientRect();
  const name = control.getAttribute('aria-label') ?? control.textContent?.slice(0, 30);
  return { x: x + width / 2, y: y + height / 2, name };
}

/** The same numbers for the same seed. */
function randomFrom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}
