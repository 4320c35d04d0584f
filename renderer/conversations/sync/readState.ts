import { keepNewestUnread, setOwnReceipts } from '../../store';
import type { SyncMessage } from './syncAnswer';
import type { SyncRun } from './syncRun';

/** Sets the marks of the person's own messages to what the service knows, also back to nothing. */
export async function reconcileOwnReceipts(items: SyncMessage[], run: SyncRun): Promise<void> {
  const own = items.filter(({ id, sender_id }) => sender_id === run.userId && id);
  run.checkAccount();
  await setOwnReceipts(
    own.map(({ id, delivered_at, read_at }) => ({
      id,
      delivered: delivered_at ? 1 : 0,
      read: read_at ? 1 : 0,
    })),
  );
}

/** Only the newest ones are unread, as many as the service says. */
export async function applyServerUnreadCount(
  conversationId: string | undefined,
  unreadCount: unknown,
  run: SyncRun,
): Promise<void> {
  const isCount = typeof unreadCount === 'number' && Number.isFinite(unreadCount);
  if (!conversationId || !isCount || unreadCount < 0) return;
  run.checkAccount();
  await keepNewestUnread(conversationId, unreadCount);
}
