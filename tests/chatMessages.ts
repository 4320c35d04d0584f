import type { Page } from 'playwright-core';

/** The message of the open chat that says this. */
export const message = (page: Page, text: string) =>
  page.getByRole('log').locator('.message', { hasText: text }).first();

/** From the menu of a message. */
export async function choose(page: Page, text: string, entry: string): Promise<void> {
  await message(page, text).hover();
  await message(page, text).locator('.message-options').click();
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
}
