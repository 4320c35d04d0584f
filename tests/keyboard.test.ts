/*
 * Checks where key presses end up when the main window gets the keyboard back without the person
 * having asked for it, through a call or because another window of the application has closed. The
 * keys are sent to the X display itself, so they go to whichever window has the keyboard, while
 * Playwright's own typing would go straight to a page. Each test moves the keyboard to another
 * window, tells the page of the loss, lets the main window have it again and types. Both use one
 * application and one text field, which keeps its text from the first test to the second.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { XTestExtension } from 'x11';
import type { DesktopApi } from '../bridge';
import texts from '../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../service/testing';
import { startTestApplication, type TestApplication } from '../shell/x11/testApplication';
import { startTavio, type Tavio } from './tavio';

type Inside = Window & { desktopApi: DesktopApi };

const KEY_PRESSED = 2;
const KEY_RELEASED = 3;
/** A busy computer may need it. */
const PATIENCE = { timeout: 20_000 };
/** By its place on the keyboard. */
const KEY_A = 38;

let service: TestService;
let ana: TestUser;
let bea: TestUser;
let tavio: Tavio;
let page: Page;
let other: TestApplication;
let keyboard: XTestExtension;

beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('anamaria', { preferred_language: 'es' });
  bea = await service.signUp('beatriz', { display_name: 'Beatriz Alba' });
  await service.request('POST', '/api/contacts', { token: ana.token, body: { userId: bea.id } });
  await service.request('POST', '/api/contacts', { token: bea.token, body: { userId: ana.id } });
  tavio = await startTavio({ apiOrigin: service.origin });
  page = await tavio.page();
  await page.getByLabel(texts.login.email, { exact: true }).fill(ana.email);
  await page.getByLabel(texts.login.password, { exact: true }).fill(ana.password);
  await page.getByRole('button', { name: texts.login.loginButton, exact: true }).click();
  await page.getByRole('link', { name: texts.tabs.contacts, exact: true }).click();
  await page.getByText('Beatriz Alba').first().click();
  other = await startTestApplication(tavio.display());
  keyboard = await other.x.ask((done) => other.x.client.require('xtest', done));
});

afterAll(async () => {
  // It is connected to the display of `tavio`, so it has to end before that.
  other.end();
  await tavio.quit();
  await service.close();
});

const field = () => page.getByRole('textbox', { name: texts.call.chat.placeholder });
const ringing = () => page.getByRole('dialog', { name: 'Beatriz Alba' });

/** Answers once the main window has heard the key. */
async function type(): Promise<void> {
  await page.evaluate(() => {
    const inside = window as unknown as { keyHeard: Promise<unknown> };
    // The promise is left on `window` and not returned: `evaluate` would wait for a returned one,
    // and the key would never be sent. Capturing on the window hears the key before an element can
    // stop the event.
    inside.keyHeard = new Promise((resolve) =>
      addEventListener('keyup', resolve, { once: true, capture: true }),
    );
  });
  for (const event of [KEY_PRESSED, KEY_RELEASED]) {
    keyboard.FakeInput(event, KEY_A, 0, 0, 0, 0);
  }
  await page.evaluate(async () => {
    await (window as unknown as { keyHeard: Promise<unknown> }).keyHeard;
  });
}

/** A page that is driven from outside believes that it always has the keyboard. */
const noticeLoss = () => page.evaluate(() => void window.dispatchEvent(new Event('blur')));

/**
 * The window manager keeps the id of the active window in this property of the root window.
 */
const windowWithKeyboard = async () =>
  (await other.x.readNumbers(other.x.root, '_NET_ACTIVE_WINDOW'))[0];

async function isCalled(): Promise<void> {
  const body = { callee_id: ana.id };
  await service.request('POST', '/api/calls/initiate', { token: bea.token, body });
  await ringing().waitFor();
}

it('sends nobody what was meant for another program when a call has brought the window', async () => {
  await field().click();
  await type();
  // Read after a key has arrived, so this is surely the id of the window with the text field.
  const main = await windowWithKeyboard();
  const editor = other.openWindow({ title: 'Editor', colour: 0x00ff00 });
  await expect.poll(windowWithKeyboard, PATIENCE).toBe(editor);
  await noticeLoss();

  await isCalled();
  await expect.poll(windowWithKeyboard, PATIENCE).toBe(main);
  // This press comes while the call rings and the next one after it has ended. Neither may reach
  // the field, so of three presses just the first, from before the editor opened, is in it: `a`.
  await type();
  await service.request('POST', '/api/calls/end-active', { token: bea.token, body: {} });
  await ringing().waitFor({ state: 'hidden' });
  await type();
  expect(await field().inputValue()).toBe('a');

  // A click in the window shows that the person is back, and from then on keys count again: `a`
  // becomes `aa`.
  await page.getByRole('log').click();
  await type();
  expect(await field().inputValue()).toBe('aa');
});

it('nor when the window has closed in which somebody was writing', async () => {
  await field().click();
  // Compared with what is there now, so the test doesn't depend on what the first one typed.
  const before = await field().inputValue();
  const main = await windowWithKeyboard();
  const inPersonWindow = (deed: 'open' | 'close') =>
    page.evaluate((name) => {
      return (window as unknown as Inside).desktopApi.localTranslationWindow[name]();
    }, deed);
  await inPersonWindow('open');
  // The id of the new window isn't known here, so it is enough that the keyboard has left the main
  // one.
  await expect.poll(windowWithKeyboard, PATIENCE).not.toBe(main);
  await noticeLoss();
  await inPersonWindow('close');
  await expect.poll(windowWithKeyboard, PATIENCE).toBe(main);
  await type();
  expect(await field().inputValue()).toBe(before);
});
