import type { Locator } from 'playwright-core';

/** The longest frame while somebody turns the wheel over this place, as fast as a person can. */
export async function measureScrolling(place: Locator, wheelBy = 300): Promise<number> {
  const page = place.page();
  const { x, y } = (await place.boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.move(x + 50, y + 50);
  const measured = page.evaluate(longestFrame, 3000);
  for (let turns = 0; turns < 150; turns += 1) await page.mouse.wheel(0, wheelBy);
  return measured;
}

/** Runs in the page. */
export async function longestFrame(durationMs: number): Promise<number> {
  let longestMs = 0;
  const endsAtMs = performance.now() + durationMs;
  for (let lastMs = Number.NaN; !(lastMs > endsAtMs); ) {
    const nowMs = await new Promise(requestAnimationFrame);
    longestMs = Math.max(longestMs, nowMs - lastMs || 0);
    lastMs = nowMs;
  }
  return longestMs;
}
