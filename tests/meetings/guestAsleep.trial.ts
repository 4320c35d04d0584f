import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, it } from 'vitest';
import es from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { type Caller, PATIENCE, startCaller } from '../calls/caller';
import { closeWindow, joinByCode } from './entering';
import { startGuestBrowser } from './guestBrowser';

const { guest: texts, meetings } = es;

let service: TestService;
let browser: Awaited<ReturnType<typeof startGuestBrowser>>;
let ana: Caller;
let user: TestUser;

beforeAll(async () => {
  const guestPageFolder = fileURLToPath(new URL('../../dist', import.meta.url));
  service = await startTestService({ guestPageFolder, absenceLimitMs: 120_000 });
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  [browser, ana] = await Promise.all([
    startGuestBrowser('fr'),
    startCaller(service.origin, user, 'es'),
  ]);
});
afterAll(async () => {
  await Promise.all([browser?.quit(), ana?.quit()]);
  await service?.close();
});

it.each([
  ['in the meeting', false],
  ['in the waiting room', true],
])('a guest who closes the laptop %s comes back neither heard nor seen', async (_where, waits) => {
  const { meeting } = await service.planMeeting(user, { lobby_enabled: waits });
  const { join_url: link, join_code: code } = meeting;
  const room = await joinByCode(ana, code);
  const page = await browser.open(`${link}?lang=fr`);
  await page.getByRole('button', { name: texts.open.browser }).click();
  await page.getByLabel(texts.yourName).fill('Zoe');
  await page.getByRole('radio', { name: texts.voiceFemale }).check();
  await page.getByRole('button', { name: texts.join, exact: true }).click();
  const isHeard = async () => (await ana.voicesIn(room)).length > 0;
  if (waits) await page.getByText(texts.lobbyWaiting).waitFor();
  else await expect.poll(isHeard, PATIENCE).toBe(true);

  browser.fallAsleep();
  if (waits) await ana.press(room, meetings.lobby.admit);
  await room.waitForTimeout(25_000);
  browser.wakeUp();

  const microphone = page.getByRole('button', { name: meetings.prejoin.microphone, exact: true });
  await expect.poll(() => microphone.getAttribute('aria-pressed'), PATIENCE).toBe('false');
  await expect.poll(isHeard, PATIENCE).toBe(false);
  for (let seconds = 0; seconds < 10; seconds += 1) expect(await isHeard()).toBe(false);
  await ana.sees(room, 1);
  await microphone.click();
  await expect.poll(isHeard, PATIENCE).toBe(true);
  await page.close();
  await closeWindow(ana);
});
