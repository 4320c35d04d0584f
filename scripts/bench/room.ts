/*
 * Measures the longest frame of a meeting window three times: at rest, while its full transcript
 * scrolls, and while a long chat scrolls. The other person's messages go straight to the service
 * over a socket, and the chat scrolls only once the last of them has its row.
 */
import { setTimeout as wait } from 'node:timers/promises';
import es from '../../locales/es.json';
import { textMessage } from '../../service/testing';
import type { Figure } from './figure';
import { longestFrame, measureScrolling } from './frames';
import { inSpokenMeeting } from './spokenMeeting';

const MESSAGES = 2000;

/** What stands beside the pictures of a long meeting. */
export function measureRoom(): Promise<Figure[]> {
  return inSpokenMeeting(async ({ page, service, meetingId, speaker }) => {
    // Taken before the chat opens; both figures use it as their baseline.
    const stillMs = await page.evaluate(longestFrame, 3000);
    const transcriptMs = await measureScrolling(page.locator('.side-panel-lower'));

    await page.getByRole('button', { name: es.call.chat.hint }).click();
    const socket = service.connect('/messaging', speaker.token);
    for (let number = 1; number <= MESSAGES; number += 1) {
      const text = `Mensaje ${number} de una reunión larga`;
      socket.emit('send_message', textMessage({ meeting_id: meetingId }, text));
    }
    const list = page.getByRole('log');
    // `nth` counts from zero, so this is row 2000.
    await list
      .locator('.chat-row')
      .nth(MESSAGES - 1)
      .waitFor({ timeout: 120_000 });
    // Lets the work that the arriving messages caused die down, so that it does not count as
    // scrolling.
    await wait(1000);
    const chatMs = await measureScrolling(list, -300);

    const figure = (name: string, value: number): Figure => ({
      name: `longest frame while ${name} scrolls, beside a room at rest`,
      value,
      baseline: stillMs,
      unit: 'ms',
      limit: 'at most 33 ms',
      isKept: Math.floor(value) <= 33,
    });
    return [
      figure('a full transcript', transcriptMs),
      figure(`a chat of ${MESSAGES} messages`, chatMs),
    ];
  });
}
