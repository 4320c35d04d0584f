import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { Figure } from './figure';
import { inSpokenMeeting } from './spokenMeeting';

const PACKETS_A_SECOND = 10;
const SECONDS = 15;

/** A meeting with the transcript open, in which somebody speaks without a pause. */
export function measureCaptions(): Promise<Figure[]> {
  return inSpokenMeeting(async ({ page, say }) => {
    const silenceMs = await measureWork(page, () => wait(SECONDS * 1000));
    const captionsMs = await measureWork(page, () =>
      say(SECONDS * PACKETS_A_SECOND, 1000 / PACKETS_A_SECOND),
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
  });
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
