import type { Page } from 'playwright-core';

interface WaitingPage extends Window {
  /** Lets the answer through that has come from the service. */
  letThrough?(): void;
}
declare const window: WaitingPage & typeof globalThis;

/** Lets the service do what a page asks of it next at this address, but the answer wait on its way. */
export async function holdAnswer(page: Page, path: string) {
  await page.evaluate((heldPath) => {
    const { fetch } = window;
    window.fetch = async (address, options) => {
      const answer = await fetch(address, options);
      if (!String(address).endsWith(heldPath)) return answer;
      window.fetch = fetch;
      await new Promise<void>((resolve) => {
        window.letThrough = resolve;
      });
      return answer;
    };
  }, path);
  return {
    isThere: () => page.waitForFunction(() => window.letThrough),
    arrive: () =>
      page.evaluate(() => {
        window.letThrough?.();
        window.letThrough = undefined;
      }),
  };
}
