/*
 * Drives the application through its pages, against a test service, a test message bus and a test
 * key ring, to see what becomes of a person's chats when the key ring changes between two starts.
 * The service and its two accounts serve both tests, while the bus, the key ring and the user data
 * folder are new for each. Within a test the application starts several times on that one folder,
 * so what one start leaves there is what the next one finds. `tavio` holds just the latest start,
 * so a test has to quit one before the next.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import texts from '../locales/es.json';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../service/testing';
import { startTestBus, type TestBus } from '../shell/desktop/testBus';
import { startTestKeyring } from '../shell/desktop/testKeyring';
import { sessionKept } from './sessionKept';
import { startTavio, type Tavio } from './tavio';

const RECEIVED = 'La llave queda bajo la maceta';

let service: TestService;
let ana: TestUser;
let bus: TestBus;
let keyring: Awaited<ReturnType<typeof startTestKeyring>>;
let userData: string;
let tavio: Tavio;

beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('anamaria', { preferred_language: 'es' });
  const bea = await service.signUp('beatriz', { display_name: 'Beatriz Alba' });
  await service.request('POST', '/api/contacts', { token: ana.token, body: { userId: bea.id } });
  const socket = service.connect('/messaging', bea.token);
  // Listening begins before the message goes out, so that its confirmation can't pass unheard.
  const sent = next(socket, 'message_sent');
  socket.emit('send_message', textMessage({ receiver_id: ana.id }, RECEIVED));
  await sent;
});

afterAll(() => service.close());

beforeEach(async () => {
  userData = mkdtempSync(join(tmpdir(), 'tavio-keyring-'));
  bus = await startTestBus();
  keyring = await startTestKeyring(bus);
});

afterEach(async () => {
  // The application goes first, as it was started on the bus and the folder that are taken away
  // after it.
  await tavio.quit();
  await bus.stop();
  rmSync(userData, { recursive: true, force: true });
});

async function start(): Promise<Page> {
  const env = { DBUS_SESSION_BUS_ADDRESS: bus.address };
  tavio = await startTavio({ apiOrigin: service.origin, userData, env });
  return tavio.page();
}

async function signIn(page: Page): Promise<void> {
  await page.getByLabel(texts.login.email, { exact: true }).fill(ana.email);
  await page.getByLabel(texts.login.password, { exact: true }).fill(ana.password);
  await page.getByRole('button', { name: texts.login.loginButton, exact: true }).click();
}

async function openChat(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Beatriz Alba' }).first().click();
  // The text can stand on the page more than once, and waiting on several matches would fail,
  // hence `last`.
  await page.getByText(RECEIVED).last().waitFor();
}

async function write(page: Page, text: string): Promise<void> {
  const field = page.getByRole('textbox', { name: texts.call.chat.placeholder });
  await field.fill(text);
  await field.press('Enter');
  await page.locator('.message-bubble', { hasText: text }).waitFor();
}

/**
 * In latin1 each byte becomes one character, so a binary file can be compared by its readable
 * beginning.
 */
const keyFile = () => readFileSync(join(userData, `llave-${ana.id}.bin`), 'latin1');

it('goes on with all chats when the key ring was made anew, and when the old one is back', async () => {
  const first = await start();
  await signIn(first);
  await openChat(first);
  await write(first, 'Con el primer llavero');
  await sessionKept(first);
  const recordings = join(userData, 'meeting_recordings', ana.id);
  mkdirSync(recordings, { recursive: true });
  // Put there by hand: the second start has to list this recording although its key ring is a new
  // one.
  writeFileSync(join(recordings, 'reunion_1700000000000.webm'), 'sound');
  await tavio.quit();

  // Empties the list in place and keeps its first item, so that the second start finds nothing in
  // the key ring.
  const [old] = keyring.items.splice(0);
  const second = await start();
  await signIn(second);
  await openChat(second);
  await second.getByText('Con el primer llavero').last().waitFor();
  await write(second, 'Con el segundo llavero');
  await second.getByRole('link', { name: texts.tabs.actas, exact: true }).click();
  await second.getByText(/^Reunión del /).waitFor();
  await tavio.quit();

  // Puts the old item in the place of the first one there now: with a single new item, the list is
  // `[old]` again.
  if (old) keyring.items.splice(0, 1, old);
  const third = await start();
  await signIn(third);
  await openChat(third);
  await third.getByText('Con el segundo llavero').last().waitFor();
  // Comparing the whole list also fails if the third start has set something more aside.
  expect(readdirSync(join(userData, 'bases_apartadas', ana.id))).toEqual(['2']);
}, 180_000);

it('lets people chat who leave the key ring shut at their first start', async () => {
  keyring.lock({ password: 'refused' });
  const page = await start();
  await signIn(page);
  await openChat(page);
  await sessionKept(page);
  expect(keyFile()).toMatch(/^TAVIO-K1-A/);
  await tavio.quit();

  keyring.lock({ password: 'given' });
  const again = await start();
  await signIn(again);
  await openChat(again);
  await sessionKept(again);
  // The same file began with `TAVIO-K1-A` after the start with the refused password, so a start
  // with the password given has to change what is kept there.
  expect(keyFile()).toMatch(/^TAVIO-K1-C/);
  await tavio.quit();

  keyring.lock({ password: 'refused' });
  const shut = await start();
  await shut.getByRole('button', { name: texts.keyRing.signInAnew }).click();
  await signIn(shut);
  await shut.getByText(texts.keyRing.body).waitFor();
  // Signing out has to work with the key ring shut too; the last start shows whether it has
  // lasted.
  await shut.getByRole('link', { name: texts.tabs.account }).click();
  await shut.getByRole('button', { name: texts.account.sections.logout }).click();
  await shut.getByLabel(texts.login.email, { exact: true }).waitFor();
  await tavio.quit();

  // The session of before would still be good.
  keyring.lock({ password: 'given' });
  const last = await start();
  await last.getByLabel(texts.login.email, { exact: true }).waitFor();
}, 180_000);
