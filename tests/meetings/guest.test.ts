import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import es from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { type Caller, PATIENCE, startCaller } from '../calls/caller';
import { startGuestBrowser } from './guestBrowser';

// A busy machine may need it; a fast one never waits for it.
vi.setConfig({ testTimeout: 180_000 });

const TITLE = 'Revisión del catálogo';
const { guest: texts, meetings, call } = es;

let service: TestService;
let browser: Awaited<ReturnType<typeof startGuestBrowser>>;
let ana: Caller;
let user: TestUser;
let link: string;
let passcode: string;

beforeAll(async () => {
  const guestPageFolder = fileURLToPath(new URL('../../dist', import.meta.url));
  service = await startTestService({ guestPageFolder });
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const created = await service.planMeeting(user, { title: TITLE, require_passcode: true });
  link = created.meeting.join_url;
  passcode = created.passcode;
  [browser, ana] = await Promise.all([
    startGuestBrowser('fr'),
    startCaller(service.origin, user, 'es'),
  ]);
});

afterAll(async () => {
  await Promise.all([browser?.quit(), ana?.quit()]);
  await service?.close();
});

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

it('brings somebody without an account from the link to talking, out and in again', async () => {
  await ana.main.getByRole('link', { name: ana.texts.tabs.meetings, exact: true }).first().click();
  await ana.main.getByRole('main').getByText(TITLE).first().click();
  await ana.press(ana.main, meetings.actions.join);
  await ana.press(ana.main, meetings.prejoin.join);
  const room = await ana.window('meetingWindow');

  const page = await browser.open(`${link}?lang=fr`);
  await page.getByRole('button', { name: texts.open.browser }).click();
  await page.getByLabel(texts.yourName).fill('Zoe');
  await page.getByRole('radio', { name: texts.voiceFemale }).check();
  const code = page.getByLabel(meetings.share.passcode);
  await code.fill('000000');
  await press(page, texts.join);
  await page.getByText(texts.errors.wrongPasscode).waitFor();
  await code.fill(passcode.toLowerCase());
  await press(page, texts.join);

  await page.getByText(texts.lobbyWaiting).waitFor();
  await ana.press(room, meetings.lobby.deny);
  await page.getByText(texts.lobbyDenied).waitFor();
  await press(page, texts.lobbyRetry);
  await code.fill(passcode);
  await press(page, texts.join);
  await ana.press(room, meetings.lobby.admit);
  await Promise.all([ana.hears(room, 10, 100), ana.hears(page, 10, 100)]);

  // On a tablet, which is turned.
  for (const [width, height, isBeside] of [
    [1180, 820, true],
    [820, 1180, false],
  ] as const) {
    await page.setViewportSize({ width, height });
    await expect.poll(() => page.evaluate(areFacesBeside), PATIENCE).toBe(isBeside);
  }

  // Phones load a page anew by themselves: nobody has to open the door again.
  await page.reload();
  await page.getByRole('button', { name: texts.open.browser }).click();
  await code.fill(passcode);
  await press(page, texts.join);
  await page.getByRole('button', { name: call.hangUp }).waitFor();

  await press(page, call.hangUp);
  await room.getByText(`${meetings.details.participants}: 1`).waitFor();
  expect(await page.getByLabel(texts.yourName).inputValue()).toBe('Zoe');
  expect(await ana.isListenedTo(page)).toBe(false);
  await code.fill(passcode);
  // Nobody has to be asked twice about the same guest.
  await press(page, texts.join);
  await room.getByText(`${meetings.details.participants}: 2`).waitFor();
});

it('tells nobody about the invitation in its address', async () => {
  const page = await browser.open('about:blank');
  const told: string[] = [];
  page.on('request', async (request) => {
    told.push(`${request.url()} ${JSON.stringify(await request.allHeaders())}`);
  });
  page.on('console', (message) => told.push(message.text()));
  await page.goto(`${link}?t=secret&lang=fr`);
  await page.getByRole('button', { name: texts.open.browser }).click();
  await page.getByLabel(texts.yourName).waitFor();
  expect(page.url()).toBe(`${link}?lang=fr`);
  expect(told.length).toBeGreaterThan(3);
  // The service itself has to be asked for the page.
  expect(told.filter((words) => words.includes('secret'))).toEqual([
    expect.stringContaining(`${link}?t=secret&lang=fr `),
  ]);

  await page.reload();
  await page.getByRole('button', { name: texts.open.browser }).click();
  await page.getByLabel(texts.yourName).waitFor();
  expect(await page.getByLabel(meetings.share.passcode).count()).toBe(0);
});

it('lets those in and out, too, whose browser keeps nothing for a page', async () => {
  const { meeting } = await service.planMeeting(user, { lobby_enabled: false });
  const page = await browser.open('about:blank');
  await page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('The operation is insecure.', 'SecurityError');
    };
    for (const name of ['localStorage', 'sessionStorage']) {
      Object.defineProperty(window, name, { get: refuse });
    }
    window.BroadcastChannel = class {
      constructor() {
        refuse();
      }
    } as unknown as typeof BroadcastChannel;
    LockManager.prototype.request = async () => refuse();
  });
  await page.goto(meeting.join_url);
  await page.getByRole('button', { name: texts.open.browser }).click();
  await page.getByLabel(texts.yourName).fill('Zoe');
  await page.getByRole('radio', { name: texts.voiceFemale }).check();
  await press(page, texts.join);
  await press(page, call.hangUp);
  await page.getByLabel(texts.yourName).waitFor();
  expect(await ana.isListenedTo(page)).toBe(false);
});

/** Runs in the page of a meeting of two: else one picture is above the other. */
function areFacesBeside(): boolean {
  const [one, other] = document.querySelectorAll('.video-view');
  return one?.getBoundingClientRect().top === other?.getBoundingClientRect().top;
}
