/*
 * Measures how late another person's word reaches the list of chats when a thousand messages from
 * somebody else go just ahead of it. It does so twice in the same window, first with the flooded
 * chat closed and then with it open, and the closed run is the baseline. Each run puts its own
 * name into its texts, so rows left by the first can't end the second.
 */
import type { Page } from 'playwright-core';
import {
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../../service/testing';
import { startTavio } from '../../tests/tavio';
import type { Figure } from './figure';
import { CONVERSATION_ROW, signIn } from './writtenAccount';

const MESSAGES = 1000;

/** Somebody sends a thousand messages at once, and then another person a word. */
export async function measureFlood(): Promise<Figure[]> {
  const service = await startTestService();
  const ana = await service.signUp('ana', { preferred_language: 'es', voice_gender: 'female' });
  const people = [await service.signUp('bea'), await service.signUp('clara')] as const;
  const tavio = await startTavio({ apiOrigin: service.origin });
  try {
    const page = await tavio.page();
    // Gives both people a row in the list, which the click below needs.
    for (const person of people) write(service, person, ana, ['Hola']);
    await signIn(page, ana);
    const [flooding] = people;
    const rowOfFlooding = page.locator(CONVERSATION_ROW).filter({ hasText: flooding.username });
    await rowOfFlooding.waitFor();

    const closedMs = await flood(page, service, ana, people, 'cerrado');
    await rowOfFlooding.click();
    await page.locator('.chat-row').first().waitFor();
    const openMs = await flood(page, service, ana, people, 'abierto');
    return [
      {
        name: `another person's word after ${MESSAGES} messages into the open chat`,
        value: openMs,
        baseline: closedMs,
        unit: 'ms',
        limit: 'at most twice as late as after as many into a closed one',
        isKept: openMs <= 2 * closedMs,
      },
    ];
  } finally {
    await tavio.quit();
    await service.close();
  }
}

/** Until the last of the messages and the other person's word are in the list of chats. */
async function flood(
  page: Page,
  service: TestService,
  to: TestUser,
  [flooding, other]: readonly [TestUser, TestUser],
  name: string,
): Promise<number> {
  const rows = page.locator(CONVERSATION_ROW);
  const startedAtMs = performance.now();
  const texts = Array.from({ length: MESSAGES }, (_, count) => `${name} ${count + 1}.`);
  // Sent without waiting for answers, so the clock covers the whole way to the screen.
  write(service, flooding, to, texts);
  // Goes through a connection of its own, not behind the thousand on theirs.
  write(service, other, to, [`Después de ${name}`]);
  // Ends with the later of the two. A timeout of 0 switches off Playwright's limit, so a very slow
  // run gives a figure and not an error.
  await Promise.all([
    rows.filter({ hasText: texts.at(-1) }).waitFor({ timeout: 0 }),
    rows.filter({ hasText: `Después de ${name}` }).waitFor({ timeout: 0 }),
  ]);
  return performance.now() - startedAtMs;
}

function write(service: TestService, from: TestUser, to: TestUser, texts: string[]): void {
  const socket = service.connect('/messaging', from.token);
  for (const text of texts) socket.emit('send_message', textMessage({ receiver_id: to.id }, text));
}
