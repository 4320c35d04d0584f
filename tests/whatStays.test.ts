import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import texts from '../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../service/testing';
import { sessionKept } from './sessionKept';
import { startTavio, type Tavio } from './tavio';

const { account, actas, auth, common, login, tabs } = texts;

let service: TestService;
let ana: TestUser;
let userData: string;
let tavio: Tavio;
let page: Page;
/** Where the letters of the service lead. */
const links: string[] = [];

beforeAll(async () => {
  service = await startTestService({ sendMail: ({ link }) => links.push(link) });
  ana = await service.signUp('anamaria', { preferred_language: 'es' });
  userData = mkdtempSync(join(tmpdir(), 'tavio-stays-'));
  tavio = await startTavio({ apiOrigin: service.origin, userData });
  page = await tavio.page();
});

afterAll(async () => {
  await tavio.quit();
  await service.close();
  rmSync(userData, { recursive: true, force: true });
});

const button = (name: string) => page.getByRole('button', { name, exact: true });
const picture = () => join(userData, 'media_files', ana.id, 'beach.jpg');
const recording = () => join(userData, 'meeting_recordings', ana.id, 'reunion_1700000000000.webm');

/** What the service has long forgotten. */
function putFiles(): void {
  for (const path of [picture(), recording()]) {
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, 'only here');
  }
}
const whatStays = () => [existsSync(picture()), existsSync(recording())];

async function signIn(): Promise<void> {
  await page.getByLabel(login.email, { exact: true }).fill(ana.email);
  await page.getByLabel(login.password, { exact: true }).fill(ana.password);
  await button(login.loginButton).click();
  await page.getByText(texts.chat.selectConversation).waitFor();
  await sessionKept(page);
}

const otherDevice = async (deviceId: string): Promise<string> => {
  const body = { email: ana.email, password: ana.password, deviceId };
  return (await service.request('POST', '/api/auth/login', { body })).body.token;
};

it('leaves the files to who was only one device too many', async () => {
  await signIn();
  putFiles();
  for (const device of ['a', 'b', 'c', 'd']) await otherDevice(device);
  await page.getByText(auth.sesionAnulada).waitFor();
  await button(login.loginButton).waitFor();
  expect(whatStays()).toEqual([true, true]);
});

it('deletes them where the person closes the session from another device, but for recordings', async () => {
  await signIn();
  const token = await otherDevice('a');
  await service.request('POST', '/api/sessions/close-others', { token, body: {} });
  await page.getByText(auth.sesionAnulada).waitFor();
  await button(login.loginButton).waitFor();
  expect(whatStays()).toEqual([false, true]);
});

it('asks before a sign-out deletes a recording without minutes', async () => {
  await signIn();
  await page.getByRole('link', { name: tabs.account, exact: true }).click();
  await button(account.sections.logout).click();
  await page.getByText(actas.list.deleteBody).waitFor();
  await button(common.cancel).click();
  expect(whatStays()).toEqual([false, true]);
  await button(account.sections.logout).click();
  await page.getByRole('dialog').getByRole('button', { name: account.sections.logout }).click();
  await button(login.loginButton).waitFor();
  expect(whatStays()).toEqual([false, false]);
  expect(readdirSync(userData)).toContain(`messages-${ana.id}.db`);
});

it('leaves nothing of an account that the person has deleted', async () => {
  await signIn();
  putFiles();
  const { deleteAccount } = account;
  await page.getByRole('link', { name: tabs.account, exact: true }).click();
  await button(deleteAccount.title).click();
  await page.getByLabel(deleteAccount.password, { exact: true }).fill(ana.password);
  await button(deleteAccount.ask).click();
  await page.getByText(deleteAccount.sentTitle).waitFor();
  await service.request('POST', links[0]?.replace(service.origin, '') ?? '', { body: {} });
  await page.getByText(auth.cuentaBorrada).waitFor();
  const left = () =>
    readdirSync(userData, { recursive: true, encoding: 'utf8' }).filter((name) =>
      name.includes(ana.id),
    );
  await button(login.loginButton).waitFor();
  await vi.waitUntil(() => left().length === 0, { timeout: 20_000 });
  await tavio.quit();
  expect(left()).toEqual([]);
});
