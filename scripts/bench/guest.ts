/*
 * Measures how many kilobytes of script a browser fetches from a meeting's join link until the
 * first text box shows. A test service hands out the built page from `dist`, a browser with a
 * phone's viewport opens the link, and the body of each script response is gathered and compressed
 * here.
 */
import { fileURLToPath } from 'node:url';
import { gzipSync } from 'node:zlib';
import { chromium } from 'playwright-core';
import { startTestService } from '../../service/testing';
import { findEngine } from '../../shell/engine';
import type { Figure } from './figure';

const LIMIT_KB = 200;

/** What a guest's phone has to load before its person can type a name. */
export async function measureGuestPage(): Promise<Figure[]> {
  const guestPageFolder = fileURLToPath(new URL('../../dist', import.meta.url));
  const service = await startTestService({ guestPageFolder });
  const { meeting } = await service.planMeeting(await service.signUp('ana'));
  const browser = await chromium.launch({
    executablePath: findEngine(process.env.PATH ?? ''),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  });
  try {
    const context = await browser.newContext({ viewport: { width: 390, height: 844 } });
    // The longest texts, beside the Spanish ones that every language brings along.
    await context.addInitScript(() => localStorage.setItem('@user_language', 'ru'));
    const page = await context.newPage();
    const scripts: Promise<Buffer>[] = [];
    // Has to listen before `goto`, or the first scripts would go uncounted. It gathers promises,
    // and they are awaited together once the form shows.
    page.on('response', (response) => {
      if (response.request().resourceType() === 'script') scripts.push(response.body());
    });
    await page.goto(meeting.join_url);
    await page.getByRole('textbox').first().waitFor();
    // Each script is compressed by itself, and 1 kB is 1000 bytes: compressed sizes of 90,000 and
    // 60,000 bytes give 150.
    const sizes = (await Promise.all(scripts)).map((script) => gzipSync(script).length);
    const value = sizes.reduce((sum, size) => sum + size, 0) / 1000;
    // A value of 0 is not kept either, so a page that loaded no script cannot pass.
    return [
      {
        name: 'script until a guest sees the form, compressed',
        value,
        unit: 'kB',
        limit: `at most ${LIMIT_KB} kB`,
        isKept: value > 0 && value <= LIMIT_KB,
      },
    ];
  } finally {
    await browser.close();
    await service.close();
  }
}
