/*
 * Leads one person through the main window, from a meeting link given at the start, through
 * signing in, work with the keyboard alone and arriving messages, to a start without a service.
 * The tests need their order: they share the account, the folder and the page, and the last one
 * looks for what the earlier ones have received and deleted. `start` replaces both `tavio` and
 * `page`, and the helpers read `page` when they are called, so they work on the latest window.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import spanish from '../locales/es.json';
import { startTestService, type TestService, type TestUser, textMessage } from '../service/testing';
import { sessionKept } from './sessionKept';
import { startTavio, type Tavio } from './tavio';

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 30_000 };

let folder: string;
let service: TestService;
let tavio: Tavio;
let page: Page;
let lucia: TestUser;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-main-window-'));
  service = await startTestService({ sampleWorld: true });
  lucia = await service.signUp('lucia', { preferred_language: 'es', voice_gender: 'female' });
  await start('tavio://meet/439812007?t=abc');
});

afterAll(async () => {
  await tavio.quit();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

async function start(...args: string[]) {
  tavio = await startTavio({ apiOrigin: service.origin, userData: folder, args });
  page = await tavio.page();
}

/**
 * Finds a row by any text in it, so the name of a person serves as well as the words of the last
 * message.
 */
const conversation = (text: string) =>
  page.getByRole('listitem').filter({ hasText: text }).getByRole('button').first();
const strip = () => page.getByText(spanish.errors.sinConexionConElServidor);

const isFocused = (selector: string) =>
  page.evaluate((wanted) => document.activeElement?.matches(wanted), selector);

async function press(...keys: string[]) {
  for (const key of keys) await page.keyboard.press(key);
}

it('takes who followed a link there, as soon as they have signed in', async () => {
  await page.getByLabel(spanish.login.email, { exact: true }).fill(lucia.email);
  await page.getByLabel(spanish.login.password, { exact: true }).fill(lucia.password);
  await press('Enter');
  await conversation('Marta Ruiz').waitFor();
  // Nobody knows such a meeting here, and the person is told so.
  await page.getByText('439 812 007').waitFor();
  await page.getByText(spanish.meetings.errors.linkNoLongerValid).waitFor();
});

it('finds, opens and deletes a conversation with nothing but the keyboard', async () => {
  await page.getByLabel(spanish.conversations.search).focus();
  // Written without the accent, the search still has to find Chloé.
  await page.keyboard.type('chloe');
  // The steps with Tab are counted, so they may begin only once the list has been narrowed down.
  await conversation('Marta Ruiz').waitFor({ state: 'detached' });
  // Past the button for a new group and the filters.
  await press('Tab', 'Tab', 'Tab', 'Enter');
  // From where one writes back to the list.
  await page.getByRole('textbox', { name: spanish.call.chat.placeholder }).waitFor();
  while (!(await isFocused('.conversation-open'))) await press('Shift+Tab');
  // The row's options, where deleting comes last, and the question, whose safe answer comes first.
  await press('Tab', 'Enter', 'End', 'Enter', 'Tab', 'Enter');
  // The search for `chloe` still stands, so an empty result means that her conversation is gone.
  await page.getByText(spanish.conversations.noSearchResults).waitFor();
});

it('counts what arrives, and shows it first', async () => {
  const ben = await service.signUp('ben');
  // With the old search in place, the row of the new sender would stay hidden.
  await page.getByLabel(spanish.conversations.search).fill('');
  const socket = service.connect('/messaging', ben.token);
  const firstRow = () => page.getByRole('listitem').first().getByRole('button').first().innerText();
  for (const [index, text] of ['Hola', '¿Vienes?'].entries()) {
    socket.emit('send_message', textMessage({ receiver_id: lucia.id }, text));
    // Of the lines in the row the first is left out and the next four are compared: name, time,
    // text and count. For `¿Vienes?` the index is 1, so the count has to be `2`. Waiting here
    // before the next message lets each count be seen.
    await expect
      .poll(async () => (await firstRow()).split('\n').slice(1, 5), PATIENCE)
      .toEqual(['ben', spanish.time.now, text, String(index + 1)]);
  }
});

it('opens without a service on what it has, says so, and is itself again when it is back', async () => {
  // The next start has no service to sign in with, so the session has to be kept before this one
  // ends.
  await sessionKept(page);
  await tavio.quit();
  // Within the callback the service is away: the list and the strip both have to show then, and
  // the strip has to go once `restart` is through.
  await service.restart(async () => {
    await start();
    await conversation('Marta Ruiz').waitFor();
    await strip().waitFor();
  });
  await strip().waitFor({ state: 'detached' });
  expect(await conversation('¿Vienes?').isVisible()).toBe(true);
  expect(await conversation('Chloé').count()).toBe(0);
});
