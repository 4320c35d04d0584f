import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright-core';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { DesktopApi } from '../../bridge';
import spanish from '../../locales/es.json';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../../service/testing';
import { startTavio, type Tavio } from '../tavio';
import type { openVoiceChat } from './page';

type TestPage = Window & { desktopApi: DesktopApi; openVoiceChat: typeof openVoiceChat };

let folder: string;
let service: TestService;
let tavio: Tavio;
let page: Page;
let ana: TestUser;
let bea: TestUser;

/** Ana's window hears a tone through its microphone. */
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-voice-'));
  const tone = join(folder, 'tone.wav');
  execFileSync('ffmpeg', ['-loglevel', 'error', '-f', 'lavfi', '-i', 'sine=duration=30', tone]);
  service = await startTestService();
  ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  bea = await service.signUp('beatriz', { preferred_language: 'en' });
  await service.request('POST', '/api/contacts', { token: ana.token, body: { userId: bea.id } });
  tavio = await startTavio({ apiOrigin: service.origin, env: { TAVIO_MICRO_FALSO: tone } });
  page = await tavio.page();
  await replacePage();
  await signIn();
});

afterAll(async () => {
  await tavio?.quit();
  await service?.close();
  rmSync(folder, { recursive: true, force: true });
});

/** The window loads the scripts of this test's page, which hold the application's own. */
async function replacePage(): Promise<void> {
  const script = 'assets/page.js';
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    build: {
      outDir: folder,
      target: 'chrome120',
      rolldownOptions: {
        input: fileURLToPath(new URL('./page.tsx', import.meta.url)),
        output: { entryFileNames: script },
      },
    },
  });
  const usual = await page.locator('script[type="module"][src]').first().getAttribute('src');
  await page.route('**/assets/*', (route) => {
    const { pathname } = new URL(route.request().url());
    const path = join(folder, pathname === usual ? script : pathname);
    return existsSync(path) ? route.fulfill({ path }) : route.continue();
  });
  await page.evaluate(() => {
    void (window as unknown as TestPage).desktopApi.windowAction('reload');
  });
  await page.waitForFunction(() => 'openVoiceChat' in window);
}

async function signIn(): Promise<void> {
  const { login, chat } = spanish;
  await page.getByLabel(login.email, { exact: true }).fill(ana.email);
  await page.getByLabel(login.password, { exact: true }).fill(ana.password);
  await page.getByRole('button', { name: login.loginButton, exact: true }).click();
  await page.getByText(chat.selectConversation).waitFor();
}

const button = (name: string) => page.getByRole('button', { name, exact: true });
/** What the engine makes of a file: its length, and how far it is from silence. */
async function listen(file: Buffer) {
  return page.evaluate(async (base64) => {
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
    const audio = await new OfflineAudioContext(1, 1, 48_000).decodeAudioData(bytes.buffer);
    const peak = audio.getChannelData(0).reduce((most, sample) => Math.max(most, sample), 0);
    return { seconds: audio.duration, peak };
  }, file.toString('base64'));
}

it('sends what is said, and has the answer translated', async () => {
  const peer = { id: bea.id, username: bea.username, language: 'en' };
  await page.evaluate(async (person) => {
    localStorage.setItem('@auto_translate', 'true');
    await (window as unknown as TestPage).openVoiceChat(person);
  }, peer);
  const beas = service.connect('/messaging', bea.token);
  const arrived = next(beas, 'new_message');
  await button(spanish.voiceRecorder.record).click();
  await page.getByText('0:02').waitFor();
  await button(spanish.common.send).click();
  const note = await arrived;
  expect(note).toMatchObject({ type: 'audio', metadata: { mime_type: 'audio/mpeg' } });
  const { body: content } = await service.request('GET', note.file_url, { token: bea.token });
  const { seconds, peak } = await listen(content);
  expect(seconds).toBeCloseTo(note.metadata.duration, 0);
  expect(peak).toBeGreaterThan(0.01);

  const form = new FormData();
  form.append('file', new File([content], 'answer.mp3', { type: 'audio/mpeg' }));
  form.append('message_type', 'audio');
  form.append('receiver_id', ana.id);
  const upload = await service.request('POST', '/api/files/upload', {
    token: bea.token,
    body: form,
  });
  const { file_id, file_url, metadata } = upload.body;
  const answer = { ...textMessage({ receiver_id: ana.id }, ''), type: 'audio' };
  beas.emit('send_message', { ...answer, file_id, file_url, metadata });
  await page.getByText('Voice message', { exact: true }).waitFor();
  await page.getByText('Mensaje de voz', { exact: true }).waitFor();
  const translated = button(spanish.chat.voiceMessage.play).last();
  await translated.click();
  await expect.poll(() => translated.getAttribute('aria-pressed')).toBe('true');
});
