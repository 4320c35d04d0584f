import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import type { DesktopApi } from '../../bridge';
import es from '../../locales/es.json';
import { webmSeconds } from '../../service/calls';
import { startTestService, type TestUser } from '../../service/testing';
import { writeSpeech } from '../calls/caller';
import { sessionKept } from '../sessionKept';
import { startTavio, type Tavio } from '../tavio';

type Inside = Window & { desktopApi: DesktopApi };

/** A busy computer may need it; an idle one never waits for it. */
export const PATIENCE = { timeout: 60_000, interval: 200 };

/** Its minutes may be ready a moment later. */
export const SENT = new RegExp(`${es.actas.list.states.encargada}|${es.actas.list.states.lista}`);

export type RecordingPerson = Awaited<ReturnType<typeof startRecordingPerson>>;

/** Somebody who records the talk around their computer, which may die at any moment. */
export async function startRecordingPerson() {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-recordings-'));
  const dataFolder = join(folder, 'service');
  const userData = join(folder, 'user');
  const speech = writeSpeech(folder, 'es');
  const service = await startTestService({ dataFolder, jobStepMs: 200 });
  const user = await service.signUp('ana', { preferred_language: 'es' });
  let tavio: Tavio;
  let page: Page;

  async function start(): Promise<void> {
    const env = { TAVIO_MICRO_FALSO: speech };
    tavio = await startTavio({ apiOrigin: service.origin, userData, env });
    page = await tavio.page();
  }

  const button = (name: string) => page.getByRole('button', { name, exact: true }).first();
  const openActas = () => page.getByRole('link', { name: es.tabs.actas, exact: true }).click();

  async function signIn({ email, password }: TestUser): Promise<void> {
    await page.locator('input[type=email]').fill(email);
    await page.locator('input[type=password]').fill(password);
    await page.keyboard.press('Enter');
    await page.getByText(es.chat.selectConversation).waitFor();
    await sessionKept(page);
  }

  await start();
  await signIn(user);
  await openActas();

  return {
    service,
    user,
    signIn,
    openActas,
    page: () => page,
    press: (name: string) => button(name).click(),
    sees: (words: string | RegExp) => page.getByText(words).first().waitFor(),

    /** Ends the application as a power cut does, and starts it again. */
    async kill(): Promise<void> {
      const ended = once(tavio.process, 'exit');
      tavio.process.kill('SIGKILL');
      await ended;
      await tavio.quit();
      await start();
      await openActas();
    },

    /** Makes a stopped recording as long as it takes to be caught in the middle of its upload. */
    async lengthen(bytes: number): Promise<void> {
      await page.evaluate(async (size) => {
        const { actas, db } = (window as unknown as Inside).desktopApi;
        const answer = await db.all(
          'SELECT file_path FROM meeting_recordings ORDER BY created_at DESC LIMIT 1',
          [],
        );
        const path = answer.success ? String(answer.data[0]?.file_path) : '';
        await actas.anadirTrozo(path, new Uint8Array(size).fill(1));
      }, bytes);
    },

    /** Seconds that the running recording shows. */
    async recordedSeconds(): Promise<number> {
      const clock = await page.locator('.recording-strip-clock').textContent();
      const [minutes = 0, seconds = 0] = (clock ?? '').split(':').map(Number);
      return minutes * 60 + seconds;
    },

    /** From the press of the button that asks for the minutes to the last word of the dialog. */
    async order(): Promise<void> {
      const { list, confirm } = es.actas;
      await button(list.order).click();
      const dialog = page.getByRole('dialog');
      await dialog.getByRole('button', { name: '2', exact: true }).click();
      await dialog.getByRole('combobox').nth(0).selectOption('es');
      await dialog.getByRole('combobox').nth(1).selectOption('en');
      await button(es.common.next).click();
      await dialog.getByRole('combobox').selectOption('de');
      await button(es.common.next).click();
      await dialog.getByRole('checkbox').check();
      await button(confirm.send).click();
    },

    /** The files of all recordings on this computer, oldest first. */
    files(): { content: Buffer; seconds: number }[] {
      const home = join(userData, 'meeting_recordings');
      if (!existsSync(home)) return [];
      return readdirSync(home, { recursive: true, encoding: 'utf8' })
        .filter((name) => name.endsWith('.webm'))
        .sort()
        .map((name) => readFileSync(join(home, name)))
        .map((content) => ({ content, seconds: webmSeconds(content) }));
    },

    /** What the service holds of its newest job, put together in the order in which it came. */
    receivedAudio(): Buffer {
      const data = new Database(join(dataFolder, 'service.db'), { readonly: true });
      const pieces = data
        .prepare<[], { start: number; content: Buffer }>(
          `SELECT start, content FROM job_audio
           WHERE job_id = (SELECT max(id) FROM jobs) ORDER BY rowid`,
        )
        .all();
      data.close();
      let length = 0;
      for (const { start, content } of pieces) {
        expect(start).toBe(length);
        length += content.length;
      }
      return Buffer.concat(pieces.map(({ content }) => content));
    },

    async leave(): Promise<void> {
      await tavio.quit();
      await service.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
