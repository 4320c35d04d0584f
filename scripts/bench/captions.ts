import { mkdtempSync, rmSync } from 'node:fs';
import { createRequire } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type * as Client from 'livekit-client';
import { chromium, type Page } from 'playwright-core';
import es from '../../locales/es.json';
import { startTestService, type TestService } from '../../service/testing';
import { findEngine } from '../../shell/engine';
import { ownFolders, startTavio } from '../../tests/tavio';
import type { Figure } from './figure';
import { signIn } from './writtenAccount';

const CLIENT_SCRIPT = createRequire(import.meta.url).resolve('livekit-client');
const PACKETS_A_SECOND = 10;
const SECONDS = 15;
/** As many as the transcript keeps in sight. */
const SEGMENTS_BEFORE = 50;

interface SpeakerPage extends Window {
  LivekitClient: typeof Client;
  say(count: number, everyMs: number): Promise<void>;
}
declare const window: SpeakerPage & typeof globalThis;

/** A meeting with the transcript open, in which somebody speaks without a pause. */
export async function measureCaptions(): Promise<Figure[]> {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService({ sampleWorld: true });
  const ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const tavio = await startTavio({ apiOrigin: service.origin, userData: join(folder, 'user') });
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    env: { ...process.env, ...ownFolders(folder) } as Record<string, string>,
  });
  try {
    const page = await tavio.page();
    await signIn(page, ana);
    await page.locator('.sidebar-navigation').getByText(es.tabs.meetings).click();
    await page.getByRole('button', { name: es.meetings.actions.meetNow }).click();
    await page.getByRole('button', { name: es.call.translationPanel.hint }).waitFor();
    const speaker = await browser.newPage({ ignoreHTTPSErrors: true });
    await joinAsSpeaker(speaker, service, ana.token);

    await speaker.evaluate((count) => window.say(count, 20), SEGMENTS_BEFORE);
    await page
      .locator('.transcript-card')
      .nth(SEGMENTS_BEFORE - 1)
      .waitFor();
    const silenceMs = await measureWork(page, () => wait(SECONDS * 1000));
    const count = SECONDS * PACKETS_A_SECOND;
    const captionsMs = await measureWork(page, () =>
      speaker.evaluate(
        ([count = 0, everyMs = 0]) => window.say(count, everyMs),
        [count, 1000 / PACKETS_A_SECOND],
      ),
    );
    return [
      {
        name: `script and layout in a second with ${PACKETS_A_SECOND} packets of captions`,
        value: captionsMs,
        baseline: silenceMs,
        unit: 'ms',
        limit: 'at most 50 ms over the silent room',
        isKept: captionsMs <= silenceMs + 50,
      },
    ];
  } finally {
    await browser.close();
    await tavio.quit();
    await service.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Somebody else in the meeting that has just begun. */
async function joinAsSpeaker(page: Page, service: TestService, organizer: string): Promise<void> {
  const ask = async (method: string, path: string, token: string, body?: object) =>
    (await service.request(method, `/api/scheduled-meetings${path}`, { token, body })).body.data;
  const { meetings } = await ask('GET', '', organizer);
  const title = es.meetings.actions.meetNowTitle;
  const meeting = meetings.find((candidate: { title: string }) => candidate.title === title);
  const { token } = await service.signUp('ben', { preferred_language: 'fr' });
  const languages = { spoken_language: 'fr', listen_language: 'fr' };
  const { join } = await ask('POST', `/by-code/${meeting.join_code}/join`, token, languages);
  const [pass] = join.tokens;

  await page.goto(service.origin);
  await page.addScriptTag({ path: CLIENT_SCRIPT });
  await page.evaluate(
    async ([address = '', token = '']) => {
      const room = new window.LivekitClient.Room();
      await room.connect(address, token, { autoSubscribe: false });
      let segment = 0;
      window.say = async (count, everyMs) => {
        for (let said = 0; said < count; said += 1) {
          segment += 1;
          const packet = {
            type: 'original_transcript',
            segment_id: String(segment),
            original_text: `Voilà la phrase numéro ${segment}, que tout le monde peut lire.`,
            original_language: 'fr',
          };
          const bytes = new TextEncoder().encode(JSON.stringify(packet));
          const options = { reliable: true, topic: 'tavio.transcript' };
          void room.localParticipant.publishData(bytes, options);
          await new Promise((resolve) => setTimeout(resolve, everyMs));
        }
      };
    },
    [pass.url_rtc_base || join.livekit_url, pass.token],
  );
}

/** Of each second, what the page spends on its scripts and on placing what they change. */
async function measureWork(page: Page, during: () => Promise<void>): Promise<number> {
  const protocol = await page.context().newCDPSession(page);
  // The thread's own time: what else the computer does doesn't count.
  await protocol.send('Performance.enable', { timeDomain: 'threadTicks' });
  const read = async () => {
    const { metrics } = await protocol.send('Performance.getMetrics');
    const named = new Map(metrics.map(({ name, value }) => [name, value]));
    const work = ['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration'].map(
      (name) => named.get(name) ?? 0,
    );
    return { seconds: work.reduce((sum, value) => sum + value), at: named.get('Timestamp') ?? 0 };
  };
  const before = await read();
  await during();
  const after = await read();
  await protocol.detach();
  return (1000 * (after.seconds - before.seconds)) / (after.at - before.at);
}
