import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import texts from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { startTavio, type Tavio } from '../tavio';
import { breakOff, createBadLine, cut, loseAnswer, type Trouble, UNTIL_TOLD } from './trouble';

const own = texts.phoneNumbers;
const NUMBERS = '/api/phone-numbers';

let service: TestService;
let ana: TestUser;
let tavio: Tavio;
let page: Page;
let line: ReturnType<typeof createBadLine>;

beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  tavio = await startTavio({ apiOrigin: service.origin });
  page = await tavio.page();
  line = createBadLine(page, service);
  await page.locator('input[type=email]').fill(ana.email);
  await page.locator('input[type=password]').fill(ana.password);
  await page.keyboard.press('Enter');
});

afterAll(async () => {
  await tavio?.quit();
  await service?.close();
});

const press = (name: string) => page.getByRole('button', { name, exact: true }).click();

async function countNumbers(): Promise<number> {
  const { body } = await service.request('GET', NUMBERS, { token: ana.token });
  return body.data.length;
}

async function startOver(): Promise<void> {
  await page.getByRole('link', { name: texts.tabs.phoneNumbers, exact: true }).click();
  await page.getByRole('tab', { name: own.tabs.mine, exact: true }).click();
  const names = new RegExp(`^(${own.list.getOne}|${own.list.getAnother})$`);
  const begin = page.getByRole('button', { name: names });
  const back = page.getByRole('button', { name: own.back, exact: true });
  // What was begun before is found again.
  await begin.or(back).waitFor();
  while (await back.isVisible()) await back.click();
  await begin.click();
}

/** As far as the way leads; false when something failed before the order. */
async function order(): Promise<boolean> {
  const failure = page.getByRole('alert').first();
  const offer = page.getByRole('button', { name: 'Francia' });
  await offer.or(failure).waitFor();
  if (await failure.isVisible()) return false;
  await offer.click();
  const choice = page.getByRole('radio', { name: own.get.anyNumber });
  await choice.or(failure).waitFor();
  if (await failure.isVisible()) return false;
  await choice.check();
  await press(own.continue);
  await press(own.get.confirm);
  return true;
}

it.each<[string, method: string, path: string, Trouble, times: number]>([
  ['the offers are not to be had', 'GET', `${NUMBERS}/countries`, cut, UNTIL_TOLD],
  ['the free numbers are not to be had', 'GET', `${NUMBERS}/available*`, cut, UNTIL_TOLD],
  ['the order gets lost once', 'POST', NUMBERS, cut, 1],
  ['the order gets lost until the person tries again', 'POST', NUMBERS, cut, UNTIL_TOLD],
  ['its answer gets lost once', 'POST', NUMBERS, loseAnswer, 1],
  ['its answer gets lost until the person tries again', 'POST', NUMBERS, loseAnswer, UNTIL_TOLD],
  ['the service breaks off after each order', 'POST', NUMBERS, breakOff, UNTIL_TOLD],
])('orders exactly one number when %s', async (_, method, path, trouble, times) => {
  const before = await countNumbers();
  const countLeft = await line.strike(method, path, trouble, times);
  await startOver();
  if (!(await order())) {
    await startOver();
    await order();
  }
  const done = page.getByText(own.get.doneTitle);
  const retry = page.getByRole('button', { name: own.retry, exact: true });
  await done.or(retry).waitFor();
  if (await retry.isVisible()) await retry.click();
  await done.waitFor();
  expect(countLeft()).toBe(0);
  expect((await countNumbers()) - before).toBe(1);
});

it('has one number after the application was killed in the middle of the order', async () => {
  const before = await countNumbers();
  const arriveAndDie: Trouble = async (_route, arrive) => {
    await arrive();
    tavio.process.kill('SIGKILL');
  };
  await line.strike('POST', NUMBERS, arriveAndDie, 1);
  const ended = new Promise((resolve) => tavio.process.once('exit', resolve));
  await startOver();
  await order();
  await ended;
  expect((await countNumbers()) - before).toBe(1);
});
