import { desktopApi } from '../../core/desktop';
import { logger } from '../../core/log';
import { inBatches, marksFor } from './batches';
import type { SyncMessage } from './syncAnswer';
import type { SyncRun } from './syncRun';

/** Sets the marks of the person's own messages to what the service knows, also back to nothing. */
export async function reconcileOwnReceipts(items: SyncMessage[], run: SyncRun): Promise<void> {
  const own = items.filter(({ id, sender_id }) => sender_id === run.userId && id);
  const marks = [
    ['read', 'read_at'],
    ['delivered', 'delivered_at'],
  ] as const;
  for (const [flag, time] of marks) {
    await setFlag(
      flag,
      1,
      own.filter((item) => item[time]),
      run,
    );
    await setFlag(
      flag,
      0,
      own.filter((item) => !item[time]),
      run,
    );
  }
}

async function setFlag(
  flag: 'read' | 'delivered',
  value: 0 | 1,
  items: SyncMessage[],
  run: SyncRun,
): Promise<void> {
  for (const ids of inBatches(items.map(({ id }) => id))) {
    await attempt(`${flag} de lo mío`, run, [
      `UPDATE messages SET ${flag} = ?
      WHERE id IN (${marksFor(ids)}) AND is_local = 1 AND ${flag} IS NOT ?`,
      [value, ...ids, value],
    ]);
  }
}

/** Only the newest ones are unread, as many as the service says. */
export async function applyServerUnreadCount(
  conversationId: string | undefined,
  unreadCount: unknown,
  run: SyncRun,
): Promise<void> {
  const isCount = typeof unreadCount === 'number' && Number.isFinite(unreadCount);
  if (!conversationId || !isCount || unreadCount < 0) return;
  await attempt('lo leído', run, [
    `UPDATE messages SET read = 1
    WHERE conversation_id = ? AND is_local = 0 AND read = 0 AND deleted_at IS NULL
      AND rowid NOT IN (
        SELECT rowid FROM messages
        WHERE conversation_id = ? AND is_local = 0 AND deleted_at IS NULL
        ORDER BY sent_at DESC, rowid DESC LIMIT ?
      )`,
    [conversationId, conversationId, unreadCount],
  ]);
}

/** The next full run sets right what is left undone. */
async function attempt(
  what: string,
  run: SyncRun,
  statement: Parameters<typeof desktopApi.db.run>,
): Promise<void> {
  run.checkAccount();
  const answer = await desktopApi.db
    .run(...statement)
    .catch((error) => ({ success: false as const, error }));
  if (!answer.success) {
    logger.messaging.warn(`[SyncService] No se pudo cuadrar ${what}:`, answer.error);
  }
}
