/*
 * Checks on a real disk that signing out removes what the application stored of a person, and that
 * its windows contact no outside host. Two people are set up at a test service, then the
 * application starts three times on the same home folder. The first run signs in and chats, the
 * second reads again and signs out, and the third shows that a harmless setting survived. The
 * folder is searched between these steps, and a local proxy notes each request that tries to leave
 * the computer.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import texts from '../locales/es.json';
import { next, startTestService, type TestService, textMessage } from '../service/testing';
import { toPngAddress } from '../shell/capture/png';
import { findTraces } from './findTraces';
import { startTavio } from './tavio';

const TYPED = 'Nos vemos en la Casa Azul';
const RECEIVED = 'La llave queda bajo la maceta';
const MEETING = 'Cena en el faro';
const IN_MEETING = 'Traigo el postre';
/**
 * Searched for twice: while the person is still signed in, and again after the sign-out.
 */
const ofMeeting = { "a meeting's name": MEETING, 'words in a meeting': IN_MEETING };
const MEETING_LIST = 'kolo_meeting_convos_';
const PATIENCE = { timeout: 30_000, interval: 200 };
const PROFILE = { preferred_language: 'es', voice_gender: 'female' };

let home: string;
let service: TestService;
/** Whom the windows asked for something, but for the service on this computer. */
const asked: string[] = [];
const proxy = createServer((line) => {
  // A connection that breaks off raises an error, which would end the test process if nobody
  // listened.
  line.on('error', () => {});
  line.once('data', (request) => {
    // The first line names the target, as in "CONNECT example.com:443 HTTP/1.1". The connection is
    // then cut, so nothing gets out.
    asked.push(String(request).split('\r\n')[0] ?? '');
    line.destroy();
  });
});

beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'tavio-traces-'));
  service = await startTestService();
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
});

afterAll(async () => {
  proxy.close();
  await service.close();
  rmSync(home, { recursive: true, force: true });
});

/** As an installed application lies in a person's home folder, where the engine has places of its own. */
function startAtHome() {
  const way = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  // `startTavio` applies these last, so they replace the separate folders it would set by itself.
  // All runs thus share one home, which is also the folder that is searched.
  const env = { HOME: home, XDG_CONFIG_HOME: home, http_proxy: way, https_proxy: way };
  return startTavio({ apiOrigin: service.origin, userData: join(home, 'Tavio'), env });
}

it('leaves nothing of a person in the clear on the disk, and asks nobody but the service', async () => {
  const ana = await service.signUp('anamarialuz', { ...PROFILE, display_name: 'Ana Maria Luz' });
  const bea = await service.signUp('beatrizalba', { ...PROFILE, display_name: 'Beatriz Alba' });
  // 40 by 40 pixels of 4 bytes make 6400. Random pixels hardly compress, so a slice of the file is
  // unlikely to turn up on the disk by chance.
  const picture = Buffer.from(
    toPngAddress(randomBytes(6400), 40, 40).split(',')[1] ?? '',
    'base64',
  );
  const form = new FormData();
  form.append('avatar', new File([picture], 'bea.png', { type: 'image/png' }));
  await service.request('POST', '/api/users/profile/avatar', { token: bea.token, body: form });
  const contact = { userId: bea.id };
  await service.request('POST', '/api/contacts', { token: ana.token, body: contact });
  const { meeting } = await service.planMeeting(ana, { title: MEETING });
  const anas = service.connect('/messaging', ana.token);
  // Listening starts before sending, or a quick answer could be missed.
  const told = next(anas, 'new_message');
  anas.emit('send_message', textMessage({ meeting_id: meeting.id }, IN_MEETING));
  await told;
  anas.disconnect();
  const socket = service.connect('/messaging', bea.token);
  const sent = next(socket, 'message_sent');
  socket.emit('send_message', textMessage({ receiver_id: ana.id }, RECEIVED));
  await sent;

  const first = await startAtHome();
  const page = await first.page();
  await page.getByLabel(texts.login.email, { exact: true }).fill(ana.email);
  await page.getByLabel(texts.login.password, { exact: true }).fill(ana.password);
  await page.getByRole('button', { name: texts.login.loginButton, exact: true }).click();
  await openChat(page);
  // Waits until a picture of the service is really drawn; without that, finding no trace of it
  // later would prove nothing.
  await page.waitForFunction(
    (origin) => [...document.images].some(({ src, width }) => src.startsWith(origin) && width > 0),
    service.origin,
  );
  const field = page.getByRole('textbox', { name: texts.call.chat.placeholder });
  const received = next(socket, 'new_message');
  await field.fill(TYPED);
  await field.press('Enter');
  await received;
  // Stays in the field unsent, so a stored draft would be found by the search as well.
  await field.fill(`${TYPED} otra vez`);
  expect(await first.quit()).toBe(0);
  // The engine's own place for pictures, which a sign-out that was killed would miss.
  expect(existsSync(join(home, '.cache', 'Tavio', 'engine', 'Default', 'Cache'))).toBe(false);

  const second = await startAtHome();
  const again = await second.page();
  await openChat(again);
  await again.getByText(IN_MEETING).waitFor();
  const setting = ['@theme_mode', 'dark'] as const;
  await again.evaluate(([key, value]) => localStorage.setItem(key, value), setting);
  // The engine writes its storage a little later.
  for (const text of [ana.email, MEETING_LIST]) {
    // Shows that the search does find things while somebody is signed in. Otherwise the empty
    // result after the sign-out could just mean that nothing had been written yet.
    await vi.waitUntil(() => findTraces(home, { text }).length > 0, PATIENCE);
  }
  // Words from a meeting must not lie there in the clear even before the sign-out, although the
  // page has just shown them.
  expect(findTraces(home, ofMeeting)).toEqual([]);
  await again.getByRole('link', { name: texts.tabs.account }).click();
  await again.getByRole('button', { name: texts.account.sections.logout }).click();
  await again.getByLabel(texts.login.email, { exact: true }).waitFor();
  expect(await second.quit()).toBe(0);

  // Searched only after the process has ended, when it can no longer write or tidy up.
  const traces = findTraces(home, {
    "the other's name": 'Beatriz Alba',
    "the other's user name": bea.username,
    "the other's id": bea.id,
    'the own user name': ana.username,
    'the own address': ana.email,
    'a typed text': TYPED,
    'a received text': RECEIVED,
    ...ofMeeting,
    'a picture': picture.subarray(100, 200),
  });
  expect(traces).toEqual([]);
  expect(asked).toEqual([]);

  // What is nobody's secret is still there.
  const third = await startAtHome();
  // The login form shows that the restart does not bring the person back.
  const last = await third.page();
  await last.getByLabel(texts.login.email, { exact: true }).waitFor();
  expect(await last.evaluate(([key]) => localStorage.getItem(key), setting)).toBe('dark');
  await third.quit();
}, 180_000);

async function openChat(page: Page): Promise<void> {
  const list = page.getByRole('list', { name: texts.tabs.messages });
  await list.getByRole('button', { name: 'Beatriz Alba' }).first().click();
  // The text may stand in the list of chats as well as in the open one, so the last match is
  // awaited.
  await page.getByText(RECEIVED).last().waitFor();
}
