import type { Page } from 'playwright-core';
import type { DesktopApi } from '../bridge';

/** The window hands its session over a moment after the last change; a restart before loses it. */
export async function sessionKept(page: Page): Promise<void> {
  await page.waitForFunction(async () => {
    const { desktopApi } = window as unknown as Window & { desktopApi: DesktopApi };
    const answer = await desktopApi.persistentStore.get('auth-storage');
    return JSON.stringify(answer).includes('"isAuthenticated":true');
  });
}
