import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { type Caller, startCaller } from '../calls/caller';
import { breakOff, createBadLine, cut, loseAnswer, type Trouble, UNTIL_TOLD } from './trouble';

interface ReloadingPage {
  desktopApi: { windowAction(action: 'reload'): Promise<boolean> };
}

const CALLS = '/api/phone-calls';
const PATIENCE = { timeout: 30_000 };

let service: TestService;
let user: TestUser;
let ana: Caller;
let page: Page;

beforeAll(async () => {
  service = await startTestService();
  user = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const phone = '+34600111222';
  await ask('POST', '/caller-id/', { phone, channel: 'sms' });
  await ask('POST', '/caller-id/confirm', { phone, code: '123456' });
  ana = await startCaller(service.origin, user, 'es');
  page = ana.main;
});

afterAll(async () => {
  await ana?.quit();
  await service?.close();
});

const ask = async (method: string, path: string, body?: unknown) =>
  (await service.request(method, `/api${path}`, { token: user.token, body })).body;

/** How often a telephone was picked up, once no call is left. */
async function countAnswered(): Promise<number> {
  const read = async () => (await ask('GET', '/calls/history?limit=100')).calls;
  const isOver = async () =>
    (await read()).every(({ status }: { status: string }) => status === 'ended');
  await expect.poll(isOver, PATIENCE).toBe(true);
  return (await read()).filter(({ answered_at }: { answered_at: unknown }) => answered_at).length;
}

const callButton = () =>
  page.getByRole('button', { name: ana.texts.phoneNumbers.call.call, exact: true });

async function dial(): Promise<void> {
  const { tabs, phoneNumbers } = ana.texts;
  await page.getByRole('link', { name: tabs.phoneNumbers, exact: true }).click();
  await page.getByRole('textbox', { name: phoneNumbers.call.to }).fill('+33639980001');
  await callButton().dblclick();
}

it.each<[string, method: string, path: string, Trouble, times: number]>([
  ['the order gets lost once', 'POST', CALLS, cut, 1],
  ['the order gets lost until the person tries again', 'POST', CALLS, cut, UNTIL_TOLD],
  ['its answer gets lost once', 'POST', CALLS, loseAnswer, 1],
  ['its answer gets lost until the person tries again', 'POST', CALLS, loseAnswer, UNTIL_TOLD],
  ['the service breaks off after each order', 'POST', CALLS, breakOff, UNTIL_TOLD],
  ['nobody hears how the call stands', 'GET', `${CALLS}/phone-*`, cut, 100],
  ['the hang-up gets lost', 'POST', `${CALLS}/*/hang-up`, cut, UNTIL_TOLD],
])('calls exactly once when %s', async (_case, method, path, trouble, times) => {
  const before = await countAnswered();
  await createBadLine(page, service).strike(method, path, trouble, times);
  await dial();
  const { call, errors } = ana.texts.phoneNumbers;
  const talking = page.getByText(call.talking);
  const failure = page.getByText(errors.unknown);
  await talking.or(failure).waitFor();
  if (await failure.isVisible()) await callButton().click();
  await talking.waitFor();
  await ana.press(page, call.hangUp);
  await callButton().waitFor();
  expect((await countAnswered()) - before).toBe(1);
});

it('has no call left when the window is closed, in whatever moment', async () => {
  const { phoneNumbers } = ana.texts;
  const before = await countAnswered();
  for (const moment of [phoneNumbers.call.connecting, phoneNumbers.call.talking]) {
    await dial();
    await page.getByText(moment).waitFor();
    await page.evaluate(() => window.close());
    await callButton().waitFor();
  }
  expect((await countAnswered()) - before).toBe(1);
});

it('frees the line at once when the window is loaded anew', async () => {
  const { call } = ana.texts.phoneNumbers;
  const before = await countAnswered();
  await dial();
  await page.getByText(call.talking).waitFor();
  // A bad line's driver would hold up what the page sends as it goes.
  await page.unrouteAll();
  const isLoaded = page.waitForEvent('load');
  await page.evaluate(() => {
    void (window as unknown as ReloadingPage).desktopApi.windowAction('reload');
  });
  await isLoaded;
  await dial();
  await page.getByText(call.talking).waitFor();
  await ana.press(page, call.hangUp);
  expect((await countAnswered()) - before).toBe(2);
});
