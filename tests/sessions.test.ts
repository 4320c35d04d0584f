import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import spanish from '../locales/es.json';
import { next, startTestService, type TestService, type TestUser } from '../service/testing';
import { startTavio, type Tavio } from './tavio';

const { account, auth, login, sesiones } = spanish;

let service: TestService;
let lucia: TestUser;
const computers: Tavio[] = [];

beforeAll(async () => {
  service = await startTestService({ sampleWorld: true });
  lucia = await service.signUp('lucia', { preferred_language: 'es' });
  for (let count = 0; count < 2; count += 1) {
    computers.push(await startTavio({ apiOrigin: service.origin }));
  }
});

afterAll(async () => {
  await Promise.all(computers.map((tavio) => tavio.quit()));
  await service.close();
});

const conversations = (page: Page) => page.getByText('Marta Ruiz');

async function signIn(tavio: Tavio | undefined): Promise<Page> {
  if (!tavio) throw new Error('There is no such computer');
  const page = await tavio.page();
  await page.getByLabel(login.email, { exact: true }).fill(lucia.email);
  await page.getByLabel(login.password, { exact: true }).fill(lucia.password);
  await page.getByRole('button', { name: login.loginButton, exact: true }).click();
  await conversations(page).waitFor();
  return page;
}

/** In the place of the device on which the account was made. */
async function signInOnPhone(): Promise<string> {
  const { email, password } = lucia;
  const { body } = await service.request('POST', '/api/auth/login', {
    headers: { 'User-Agent': 'okhttp/4.12.0' },
    body: { email, password, deviceId: 'device-lucia', deviceName: 'Pixel de Lucía' },
  });
  return body.token;
}

it('shows where the account is open, and ends one session without touching the others', async () => {
  const phone = await signInOnPhone();
  const other = await signIn(computers[0]);
  const page = await signIn(computers[1]);
  await page.getByRole('link', { name: spanish.tabs.account, exact: true }).click();
  await page.getByRole('button', { name: sesiones.title, exact: true }).click();

  const rows = page.locator('main .setting-row');
  const { android, escritorio } = sesiones.device;
  await rows.filter({ hasText: 'Pixel de Lucía' }).waitFor();
  expect(await rows.allInnerTexts()).toEqual([
    expect.stringMatching(RegExp(`^.+ · ${sesiones.current}\n${escritorio} · 127.0.0.1 · `)),
    expect.stringMatching(RegExp(`^.+\n${escritorio} · 127.0.0.1 · .+\n${sesiones.close}$`)),
    expect.stringMatching(RegExp(`^Pixel de Lucía\n${android} · .+\n${sesiones.close}$`)),
  ]);

  const sockets = [service.connect('/', phone), service.connect('/messaging', phone)];
  await Promise.all(sockets.map((socket) => next(socket, 'connect')));
  const cuts = sockets.map((socket) => next(socket, 'disconnect'));
  await closeSession(page, 'Pixel de Lucía');
  expect(await Promise.all(cuts)).toEqual(['io server disconnect', 'io server disconnect']);
  const refused = await service.request('GET', '/api/sessions', { token: phone });
  expect(refused.status).toBe(401);
  expect(await conversations(other).isVisible()).toBe(true);

  await closeSession(page, escritorio);
  await other.bringToFront();
  await other.getByText(auth.sesionAnulada).waitFor();
  await other.getByLabel(login.password, { exact: true }).waitFor();
  expect(await rows.count()).toBe(1);
  expect(await conversations(page).isVisible()).toBe(true);
  await page.getByRole('button', { name: spanish.common.back, exact: true }).click();
  await page.getByRole('button', { name: account.sections.logout, exact: true }).waitFor();
});

async function closeSession(page: Page, device: string): Promise<void> {
  const rows = page.locator('main .setting-row', { hasText: device });
  await rows.getByRole('button', { name: sesiones.close, exact: true }).click();
}
