import { spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { DesktopApi } from '../bridge';
import german from '../locales/de.json';
import english from '../locales/en.json';
import spanish from '../locales/es.json';
import { startTestService, type TestService } from '../service/testing';
import { sessionKept } from './sessionKept';
import { startTavio, type Tavio } from './tavio';

type TestPage = Window & { desktopApi: DesktopApi };

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 20_000 };
const ANA = { email: 'ana@example.org', password: 'Segura-1234' };

let folder: string;
let service: TestService;
let cable: Awaited<ReturnType<typeof layCable>>;
let tavio: Tavio;
let page: Page;
/** Lines that the page holds open to the service. */
const lines = new Set<object>();

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-sign-in-'));
  service = await startTestService();
  cable = await layCable(Number(new URL(service.origin).port));
  await start();
});

afterAll(async () => {
  await tavio.quit();
  cable.cut();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

async function start() {
  tavio = await startTavio({ apiOrigin: cable.origin, userData: folder });
  page = await tavio.page();
  lines.clear();
  page.on('websocket', (line) => {
    if (!line.url().includes('/socket.io/')) return;
    lines.add(line);
    line.on('close', () => lines.delete(line));
  });
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByLabel(name, { exact: true });
/** The screen that a signed-in person comes to, in their language. */
const home = (texts: typeof spanish) => page.getByText(texts.chat.selectConversation);

/** Moves the focus as a person without a pointer does, and presses a key there. */
async function press(key: string, target: Locator) {
  const isFocused = () => target.evaluate((element) => element === document.activeElement);
  for (let steps = 0; steps < 30 && !(await isFocused()); steps += 1) {
    await page.keyboard.press('Tab');
  }
  expect(await isFocused()).toBe(true);
  await page.keyboard.press(key);
}

async function signIn({ email, password }: typeof ANA, texts: typeof spanish) {
  await field(texts.login.email).fill(email);
  await field(texts.login.password).fill(password);
  await button(texts.login.loginButton).click();
}

it('takes a newcomer in with nothing but the keyboard, and knows them after a restart', async () => {
  const { keyboard } = page;
  const { login, register, verify } = spanish;
  await press('Enter', page.getByRole('link', { name: login.registerLink }));
  await field(register.confirmPassword).waitFor();
  await keyboard.type(ANA.email);
  await press('Tab', field(register.email));
  await keyboard.type(ANA.password);
  await press('Tab', button(spanish.common.showPassword));
  await keyboard.type(ANA.password);
  for (const box of await page.getByRole('checkbox').all()) await press('Space', box);
  await press('Enter', button(register.createAccount));
  await button(verify.checkAgain).waitFor();
  await press('Enter', button(verify.checkAgain));

  await field(register.username).waitFor();
  await keyboard.type('ana');
  await press('Space', button('Deutsch'));
  await button(german.onboarding.continue).waitFor();
  await press('Space', button(german.register.female));
  await press('Enter', button(german.onboarding.continue));
  await home(german).waitFor();

  await sessionKept(page);
  await tavio.quit();
  await start();
  await home(german).waitFor();
});

it('keeps the token of the session in its own store, and nowhere else', async () => {
  const { token, settings } = await page.evaluate(readSecrets);
  expect(token.length).toBeGreaterThan(100);
  // There is no key store here, so it lies in the clear.
  const { stdout } = spawnSync('grep', ['-rlsF', token, folder], { encoding: 'utf8' });
  expect(stdout.trim()).toBe(join(folder, 'auth-persistent'));
  expect(tavio.log() + settings).not.toContain(token);
});

it('stays signed in while there is no way to the service, and is connected again soon after', async () => {
  await expect.poll(() => lines.size, PATIENCE).toBe(2);
  cable.cut();
  await expect.poll(() => lines.size, PATIENCE).toBe(0);
  await cable.mend();
  await expect.poll(() => lines.size, PATIENCE).toBe(2);
  expect(await home(german).isVisible()).toBe(true);
});

it('ends a session that the service ended, once and with the reason, and leaves nothing of it to the next person', async () => {
  const ben = await service.signUp('ben', { preferred_language: 'en', voice_gender: 'male' });
  await page.evaluate(leaveTraces);
  expect(await page.evaluate(findTraces)).toEqual({ chats: [{ id: 'a_e' }], setting: '{}' });
  let signOuts = 0;
  page.on('request', (request) => {
    if (request.method() === 'POST' && request.url().endsWith('/auth/logout')) signOuts += 1;
  });

  // An account is open on four devices at most.
  for (const deviceId of ['a', 'b', 'c', 'd']) {
    await service.request('POST', '/api/auth/login', { body: { ...ANA, deviceId } });
  }
  await page.getByText(german.auth.sesionAnulada).waitFor();
  await signIn(ben, german);
  await home(english).waitFor();
  expect(signOuts).toBe(1);
  expect(await page.evaluate(findTraces)).toEqual({ chats: [], setting: null });
});

/** The only way to the service. What goes through it when it is cut is lost, without a goodbye. */
async function layCable(port: number) {
  const ends = new Set<Socket>();
  const join = (from: Socket, to: Socket) => {
    ends.add(from);
    from
      .on('error', () => {})
      .on('close', () => {
        ends.delete(from);
        to.destroy();
      });
    from.pipe(to);
  };
  const server = createServer((near) => {
    const far = connect(port, '127.0.0.1');
    join(near, far);
    join(far, near);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port: ownPort } = server.address() as AddressInfo;
  return {
    origin: `https://127.0.0.1:${ownPort}`,
    cut() {
      server.close();
      for (const end of ends) end.destroy();
    },
    mend: () => once(server.listen(ownPort, '127.0.0.1'), 'listening'),
  };
}

/** Runs in the page. */
async function readSecrets() {
  const { persistentStore } = (window as unknown as TestPage).desktopApi;
  const answer = await persistentStore.get('@auth_token');
  return {
    token: String(answer.success && answer.data),
    settings: JSON.stringify(localStorage),
  };
}

/** Runs in the page. */
async function leaveTraces() {
  localStorage.setItem('@original_voice_settings', '{}');
  const { db } = (window as unknown as TestPage).desktopApi;
  await db.run("INSERT INTO conversations (id, user_id, username) VALUES ('a_e', 'e', 'eva')", []);
}

/** Runs in the page. */
async function findTraces() {
  const { db } = (window as unknown as TestPage).desktopApi;
  const chats = await db.all('SELECT id FROM conversations', []);
  return {
    chats: chats.success && chats.data,
    setting: localStorage.getItem('@original_voice_settings'),
  };
}
