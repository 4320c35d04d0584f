/*
 * Runs two windows of the app against one test service and checks that what one account does in a
 * chat reaches the other. beforeAll prepares the accounts, a shared history and group, a small web
 * server for link cards and a tone for the microphone, then signs both in and opens their chat
 * with each other. The tests share these windows and the growing conversation, and they run in
 * order: each has to leave both where the next expects them.
 */
import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import texts from '../locales/es.json';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../service/testing';
import { choose, message } from './chatMessages';
import { startTavio, type Tavio } from './tavio';

/**
 * Elements are found by the Spanish texts of the app, the language that PROFILE gives both
 * accounts.
 */
const { contextMenu, deleteOptions, messageInfo, messageTypes } = texts.chat;
const PROFILE = { preferred_language: 'es', voice_gender: 'female' };

let folder: string;
let service: TestService;
let sites: Server;
let windows: Tavio[];
let ana: Page;
let bea: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-chat-'));
  service = await startTestService();
  const users = [
    await service.signUp('ana', PROFILE),
    await service.signUp('bea', PROFILE),
  ] as const;
  // Before the windows start, so that each finds the other in its list of conversations after
  // signing in.
  await introduce(...users);
  // Answers each request with the same page; its title is what the link card has to show.
  sites = createServer((_request, response) => {
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.end('<title>Visita la Sala Norte</title>');
  });
  // The system chooses the port, and address() knows it only once the server is listening.
  await once(sites.listen(0, '127.0.0.1'), 'listening');
  const env = {
    NODE_OPTIONS: `--import=${fileURLToPath(new URL('./ownInternet.mjs', import.meta.url))}`,
    TEST_SITES_PORT: String((sites.address() as AddressInfo).port),
    TAVIO_MICRO_FALSO: recordTone(),
  };
  // Both start at the same time, in the order of users: window 0 is Ana's and window 1 is Bea's.
  windows = await Promise.all(users.map(() => startTavio({ apiOrigin: service.origin, env })));
  const open = async (index: 0 | 1) => {
    const page = await (windows[index] as Tavio).page();
    await signIn(page, users[index]);
    // Each opens the chat with the other: index 0 picks users[1], and index 1 picks users[0].
    await conversation(page, users[index === 0 ? 1 : 0].username).click();
    return page;
  };
  [ana, bea] = await Promise.all([open(0), open(1)]);
});

afterAll(async () => {
  await Promise.all(windows.map((tavio) => tavio.quit()));
  sites.close();
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

/** They have written to each other before, and share a group. */
async function introduce(first: TestUser, second: TestUser): Promise<void> {
  const socket = service.connect('/messaging', second.token);
  // Listens before sending, so that a quick confirmation cannot be missed.
  const sent = next(socket, 'message_sent');
  socket.emit('send_message', textMessage({ receiver_id: first.id }, 'Good morning'));
  await sent;
  socket.disconnect();
  // The first creates the group with her own token, so only the second is named as a member.
  const group = { name: 'Viaje', member_ids: [second.id] };
  await service.request('POST', '/api/groups', { token: first.token, body: group });
}

function recordTone(): string {
  const tone = join(folder, 'tone.wav');
  // Thirty seconds of a plain tone, far more than the two that the voice test records.
  execFileSync('ffmpeg', ['-loglevel', 'error', '-f', 'lavfi', '-i', 'sine=duration=30', tone]);
  return tone;
}

async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.getByLabel(texts.login.email, { exact: true }).fill(email);
  await page.getByLabel(texts.login.password, { exact: true }).fill(password);
  await page.getByRole('button', { name: texts.login.loginButton, exact: true }).click();
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const field = (page: Page) => page.getByRole('textbox', { name: texts.call.chat.placeholder });
/**
 * Without exact, the name also matches as part of a longer label.
 */
const conversation = (page: Page, name: string) =>
  page.getByRole('list', { name: texts.tabs.messages }).getByRole('button', { name }).first();

async function write(page: Page, text: string): Promise<void> {
  await field(page).fill(text);
  await field(page).press('Enter');
}

it('carries a text, an answer to it, its correction and its end', async () => {
  await write(ana, '¿Cenamos el jueves?');
  await message(bea, '¿Cenamos el jueves?').waitFor();
  // The mark in Ana's window depends on Bea's, whose open chat has to report the message as read.
  await message(ana, '¿Cenamos el jueves?').getByLabel(messageInfo.read).waitFor();

  await choose(bea, '¿Cenamos el jueves?', contextMenu.reply);
  await write(bea, 'Claro que sí');
  // The quote is looked for as a button inside the answer, as the original carries the same words.
  const quote = message(ana, 'Claro que sí').getByRole('button', { name: '¿Cenamos el jueves?' });
  await quote.waitFor();

  // Both the original and the quote in Bea's answer contain these words by now; message takes the
  // first in the log, which is Ana's own.
  await choose(ana, '¿Cenamos el jueves?', texts.call.chat.edit);
  const correction = ana.getByRole('textbox', { name: texts.chat.editingMessage });
  await correction.fill('¿Cenamos el viernes?');
  await correction.press('Enter');
  await message(bea, '¿Cenamos el viernes?').getByText(texts.call.chat.edited).waitFor();

  await write(ana, 'Esto sobra');
  // Bea must have it before it is removed. Otherwise the wait for its absence would pass for a
  // message that had not arrived at all.
  await message(bea, 'Esto sobra').waitFor();
  await choose(ana, 'Esto sobra', texts.call.chat.remove);
  await ana.getByRole('button', { name: deleteOptions.deleteForEveryone }).click();
  await message(bea, 'Esto sobra').waitFor({ state: 'detached' });
  await message(ana, 'Esto sobra').waitFor({ state: 'detached' });
});

// Left to right, mixed and right to left: the last line of the words ends on a different side in
// each direction.
it.each(['Nos vemos en el Zahra', 'Nos vemos en مقهى الزهراء', 'نلتقي في المقهى'])(
  'writes the time of "%s" beside its words',
  async (text) => {
    await write(ana, text);
    const isCovered = await message(ana, text).evaluate((element) => {
      const words = document.createRange();
      // A range over the contents gives a rectangle for each piece of a line, where the element
      // would give a single box around them all.
      words.selectNodeContents(element.querySelector('.message-text') as Element);
      const time = element.querySelector('.message-footer')?.getBoundingClientRect() as DOMRect;
      // Covered means that they overlap sideways and the middle of the time lies above the bottom
      // of the words. A time at 100 with a height of 12 has its middle at 106: words ending at 110
      // are hit, words ending at 104 are not.
      return [...words.getClientRects()].some(
        ({ left, right, bottom }) =>
          left < time.right && time.left < right && time.top + time.height / 2 < bottom,
      );
    });
    expect(isCovered).toBe(false);
  },
);

it('translates a text beside its original, and sends it on', async () => {
  await choose(ana, 'Good morning', contextMenu.translate);
  await button(ana, texts.languages.es).click();
  // Found by its original words, so the message has to show both languages at once.
  await message(ana, 'Good morning').getByText('Buenos días').waitFor();

  await choose(ana, 'Good morning', contextMenu.forward);
  await ana.getByRole('dialog').getByRole('button', { name: 'Viaje' }).click();
  await button(ana, texts.chat.forwardTo.sendTo.replace('{{count}}', '1')).click();
  await ana.getByText(texts.chat.forwarded).waitFor();
  await conversation(bea, 'Viaje').click();
  await message(bea, 'Good morning').waitFor();
  // Leaves the group, since the next tests look for Ana's messages in Bea's window.
  await button(bea, texts.common.back).click();
});

it('carries a picture from the clipboard, a dropped document and a link with its card', async () => {
  await field(ana).focus();
  // The clipboard is filled inside the page, and the real key press then pastes into the field
  // focused above.
  await ana.evaluate(copyPicture);
  await ana.keyboard.press('Control+V');
  const picture = bea
    .getByRole('log')
    .getByRole('button', { name: messageTypes.image })
    .locator('img');
  await picture.waitFor();
  // 40 is the width of the canvas in copyPicture; a picture that failed to load would report 0.
  expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(40);

  await drop(ana, 'plan.pdf');
  await message(bea, 'plan.pdf').waitFor();

  await field(ana).fill('Mira: http://sala-norte.example/');
  // The card has to be there before Enter, so that it goes out with the message.
  await ana.getByText('Visita la Sala Norte').waitFor();
  await field(ana).press('Enter');
  await message(bea, 'Visita la Sala Norte').waitFor();
});

it('carries what is said', async () => {
  await button(bea, texts.voiceRecorder.record).click();
  // Waits for the recorder's own counter, so that there is some sound to send.
  await bea.getByText('0:02').waitFor();
  await button(bea, texts.common.send).click();
  await button(ana, texts.chat.voiceMessage.play).waitFor();
});

/** Runs in the page. */
async function copyPicture(): Promise<void> {
  // Serialized and run in the browser, so it can use nothing from this module.
  const canvas = Object.assign(document.createElement('canvas'), { width: 40, height: 30 });
  canvas.getContext('2d')?.fillRect(0, 0, 40, 30);
  const picture = new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob as Blob)));
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
}

/** Drags a file from the desktop onto the composer. */
async function drop(page: Page, name: string): Promise<void> {
  const path = join(folder, name);
  // The drag hands over a path, so a file has to exist there; the header of a PDF is content
  // enough.
  writeFileSync(path, '%PDF-1.4');
  const { x = 0, y = 0 } = (await field(page).boundingBox()) ?? {};
  const protocol = await page.context().newCDPSession(page);
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  // The order of a real drag: the page has to be entered before it can be dropped on. Five pixels
  // inward keep the pointer inside the field.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await protocol.send('Input.dispatchDragEvent', { type, x: x + 5, y: y + 5, data });
  }
}
