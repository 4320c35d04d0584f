import { finiteNumber, readText } from '../../core/net';
import { keepNewestUnread, setOwnReceipts } from '../../store';
import { readSentTime } from '../messages';
import type { SyncConversation, SyncGroup, SyncMessage } from './syncAnswer';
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

/**
 * With the marks that follow from what the service says of each chat. The list may be read while they are being
 * stored, and would tell of the messages of years as new.
 */
export function withReadMarks(
  messages: SyncMessage[],
  chats: (SyncConversation | SyncGroup)[],
  run: SyncRun,
): SyncMessage[] {
  const unreadOf = new Map(chats.map(({ id, unread_count }) => [id, readCount(unread_count)]));
  const read = new Set<SyncMessage>();
  // Each time is read only once: there may be ten thousand messages, and the window waits meanwhile.
  const newestFirst = messages
    .toReversed()
    .map((message) => ({ message, sentAt: readSentTime(message.sent_at) ?? Infinity }))
    .sort((one, other) => other.sentAt - one.sentAt || 0);
  for (const { message } of newestFirst) {
    const chatId = readText(message, 'conversation_id', 'group_id') ?? '';
    const unread = unreadOf.get(chatId);
    if (unread === undefined || message.sender_id === run.userId || message.is_deleted) continue;
    if (unread <= 0) read.add(message);
    unreadOf.set(chatId, unread - 1);
  }
  return messages.map((one) => (read.has(one) ? { ...one, read_at: one.read_at || 1 } : one));
}

/**
 * Only the newest ones are unread, as many as the service says. It knew nothing of those that have come since it
 * answered.
 */
export async function applyServerUnreadCount(
  conversationId: string | undefined,
  unreadCount: unknown,
  run: SyncRun,
): Promise<void> {
  const count = readCount(unreadCount);
  if (!conversationId || count === undefined) return;
  run.checkAccount();
  await keepNewestUnread(conversationId, count, run.answeredAt);
}

function readCount(value: unknown): number | undefined {
  const count = finiteNumber(value) ?? -1;
  return count < 0 ? undefined : count;
}
