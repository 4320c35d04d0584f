import type { Page } from 'playwright-core';
import { DatabaseManager } from '../../main/store';
import { databaseKeyFor } from '../../main/store/keyFile';
import { migrations } from '../../main/store/migrations';
import type { Connection } from '../../main/store/store';
import { createOldDatabase, noKeyStore } from '../../main/store/testing';
import type { TestUser } from '../../service/testing';

export const CONVERSATION_ROW = '.conversation-list li';

/** Gives somebody the messages of years, while their Tavio is not running. */
export function writeAccount(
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

/** In turn in each of the groups, all by others and none of them read. */
export function addGroupMessages(connection: Connection, groupIds: string[], count: number): void {
  const insert = connection.prepare(`
    INSERT INTO messages (id, conversation_id, group_id, conversation_type, sender_id,
      sender_username, receiver_id, text, sent_at)
    VALUES (?, ?, ?, 'group', 'bea', 'bea', ?, 'Nos vemos mañana a las ocho en la estación.', ?)
  `);
  connection.transaction(() => {
    for (let number = 0; number < count; number += 1) {
      const id = groupIds[number % groupIds.length];
      insert.run(`${number} of the groups`, id, id, id, 1_700_000_000_000 + number * 1000);
    }
  })();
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
