/*
 * Prepares a meeting whose transcript is already full, hands it to a `measure` function and clears
 * everything away afterwards, even after a failure. The application starts the meeting, and a
 * second person enters it from a separate browser and publishes sentences as data packets in the
 * room. What `measure` receives is usable only until its promise settles, since application,
 * browser and service are closed then.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import es from '../../locales/es.json';
import { startTestService, type TestService, type TestUser } from '../../service/testing';
import { findEngine } from '../../shell/engine';
import { ownFolders, startTavio } from '../../tests/tavio';
import { addRoomClient, type RoomPage } from './bareWindow';
import { signIn } from './writtenAccount';

/** As many as the transcript keeps in sight. */
const SEGMENTS = 50;

interface SpeakerPage extends RoomPage {
  /**
   * Hangs on the page's `window`, because a later `evaluate` can reach a function of an earlier
   * one only there.
   */
  say(count: number, everyMs: number): Promise<void>;
}
declare const window: SpeakerPage & typeof globalThis;

export interface SpokenMeeting {
  /** Of the person who measures, with the transcript open and full. */
  page: Page;
  service: TestService;
  meetingId: string;
  /** The other one in the room. */
  speaker: TestUser;
  /**
   * Ends when the last sentence has been sent and its pause is over, not when it can be read: 50
   * sentences every 20 ms take at least a second. Who needs them on screen has to wait for them.
   */
  say(count: number, everyMs: number): Promise<void>;
}

/** A meeting in which somebody has said a lot. It ends with what is measured there. */
export async function inSpokenMeeting<Result>(
  measure: (meeting: SpokenMeeting) => Promise<Result>,
): Promise<Result> {
  // Holds the data of both the application and the browser, so it is removed only after both have
  // closed.
  const folder = mkdtempSync(join(tmpdir(), 'tavio-bench-'));
  const service = await startTestService({ sampleWorld: true });
  const ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const tavio = await startTavio({ apiOrigin: service.origin, userData: join(folder, 'user') });
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    env: { ...process.env, ...ownFolders(folder) } as Record<string, string>,
  });
  try {
    const main = await tavio.page();
    await signIn(main, ana);
    await main.locator('.sidebar-navigation').getByText(es.tabs.meetings).click();
    await main.getByRole('button', { name: es.meetings.actions.meetNow }).click();
    const page = await tavio.page('meetingWindow');
    // The speaker looks the meeting up at the service, so the room has to be open before anybody
    // else joins.
    await page.getByRole('button', { name: es.call.translationPanel.hint }).waitFor();
    const speakerPage = await browser.newPage({ ignoreHTTPSErrors: true });
    const joined = await joinAsSpeaker(speakerPage, service, ana.token);
    // `evaluate` passes on a single argument, hence the array. The zeros only satisfy the types,
    // as both values are always given.
    const say = (count: number, everyMs: number) =>
      speakerPage.evaluate(
        ([count = 0, everyMs = 0]) => window.say(count, everyMs),
        [count, everyMs],
      );
    await say(SEGMENTS, 20);
    // Counted from zero, this is the fiftieth card. Sending alone does not prove that the
    // transcript is full.
    await page
      .locator('.transcript-card')
      .nth(SEGMENTS - 1)
      .waitFor();
    // Without `await` the `finally` block would close everything while `measure` is still at work.
    return await measure({ page, service, say, ...joined });
  } finally {
    await browser.close();
    await tavio.quit();
    await service.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Somebody else in the meeting that has just begun. */
async function joinAsSpeaker(page: Page, service: TestService, organizer: string) {
  // Adds the common start of the path and unwraps `data`, so that callers see only the content of
  // the answer.
  const ask = async (method: string, path: string, token: string, body?: object) =>
    (await service.request(method, `/api/scheduled-meetings${path}`, { token, body })).body.data;
  const { meetings } = await ask('GET', '', organizer);
  const title = es.meetings.actions.meetNowTitle;
  // The meeting is known only by its title, so the application has to give it the Spanish one that
  // is searched for here.
  const meeting = meetings.find((candidate: { title: string }) => candidate.title === title);
  const speaker = await service.signUp('ben', { preferred_language: 'fr' });
  const languages = { spoken_language: 'fr', listen_language: 'fr' };
  const { join } = await ask(
    'POST',
    `/by-code/${meeting.join_code}/join`,
    speaker.token,
    languages,
  );
  const [pass] = join.tokens;

  // Comes before the room client is added: loading another page afterwards would throw away the
  // client and `window.say`.
  await page.goto(service.origin);
  await addRoomClient(page);
  // Runs in the page and sees nothing of this module, so address and token are handed in.
  await page.evaluate(
    async ([address = '', token = '']) => {
      const room = new window.LivekitClient.Room();
      await room.connect(address, token, { autoSubscribe: false });
      // Lives as long as the page, so numbering goes on from one call to the next: after 50
      // sentences the next call begins with 51, and no id comes twice.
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
          // Not awaited, so that the pause alone sets the pace and a slow packet does not hold up
          // the next.
          void room.localParticipant.publishData(bytes, options);
          await new Promise((resolve) => setTimeout(resolve, everyMs));
        }
      };
    },
    [pass.url_rtc_base || join.livekit_url, pass.token],
  );
  return { speaker, meetingId: String(meeting.id) };
}
