import type { Page } from 'playwright-core';
import { DatabaseManager } from '../../main/store';
import { databaseKeyFor } from '../../main/store/keyFile';
import { migrations } from '../../main/store/migrations';
import type { Connection } from '../../main/store/store';
import { createOldDatabase, noKeyStore } from '../../main/store/testing';
import type { TestUser } from '../../service/testing';

export const CONVERSATION_ROW = '.conversation-list li';

/** Gives somebody the messages of years before their first start on this computer. */
export function createAccount(
  userData: string,
  userId: string,
  write: (connection: Connection) => void,
): void {
  const { log, warn } = console;
  console.log = console.warn = () => undefined;
  const keyStore = noKeyStore;
  const manager = new DatabaseManager({ userData, keyStore, esDeLosDatos: () => null });
  const key = databaseKeyFor(userData, userId, keyStore);
  const connection = createOldDatabase(manager.rutaDe(userId), migrations.length, key);
  write(connection);
  connection.close();
  Object.assign(console, { log, warn });
}

export async function signIn(page: Page, { email, password }: TestUser): Promise<void> {
  await page.locator('input[type=email]').fill(email);
  await page.locator('input[type=password]').fill(password);
  await page.locator('button[type=submit]').click();
  await page.locator(CONVERSATION_ROW).first().waitFor();
}

/** In MB, without what nobody needs any more. */
export async function measureHeap(page: Page): Promise<number> {
  const protocol = await page.context().newCDPSession(page);
  await protocol.send('HeapProfiler.collectGarbage');
  const { usedSize } = await protocol.send('Runtime.getHeapUsage');
  await protocol.detach();
  return usedSize / 1024 ** 2;
}
