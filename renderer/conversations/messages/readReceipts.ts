import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import { isGroupConversationId, MessagesDatabase } from '../../store';
import { currentUserHelper } from './currentUser';
import { tellForSure } from './unconfirmed';

/** Screens ask once for each thing that changes in them. */
const SAME_READING_MS = 500;
const PAGE_SIZE = 50;

const database = MessagesDatabase.getInstance();
const lastReadings = new Map<string, Reading>();

interface Reading {
  time: number;
  newestId: string | undefined;
  /** What was unread until then. A picture may come after the words that were written below it. */
  unread: Set<string>;
}

/** Everything that the other person, or the group, wrote is read. */
export async function markConversationAsRead(conversationId: string): Promise<void> {
  const myId = currentUserHelper.getCurrentUserId();
  const page = await database.getMessages(conversationId, PAGE_SIZE);
  const newestId = page.at(-1)?.id;
  const unread = page.filter(({ is_local, read }) => is_local === 0 && read !== 1);
  const last = lastReadings.get(conversationId);
  const time = Date.now();
  const isSame = last?.newestId === newestId && unread.every(({ id }) => last?.unread.has(id));
  if (last && isSame && time - last.time < SAME_READING_MS) {
    logger.messaging.log(
      '[MessageStatusManager] markConversationAsRead deduplicado (mismo último mensaje) para:',
      conversationId,
    );
    return;
  }
  lastReadings.set(conversationId, { time, newestId, unread: new Set(unread.map(({ id }) => id)) });

  // First it is noted for the service: a conversation that looks read here is not told of again.
  const newest =
    page.findLast((message) => message.is_local === 0) ??
    // All of them may be pictures that the person has sent since.
    (page.length === PAGE_SIZE ? await database.getNewestReceived(conversationId) : undefined);
  if (newest) await tellOfReading(conversationId, newest, myId);
  // One that has come since is not among those that the service learns of.
  await database.markConversationAsRead(conversationId, newest?.sent_at);
}

async function tellOfReading(
  conversationId: string,
  newest: MessageRow,
  myId: string,
): Promise<void> {
  const isGroup = isGroupConversationId(conversationId);
  await tellForSure('message_read', conversationId, {
    message_id: newest.id,
    sender_id: newest.sender_id,
    reader_id: myId,
    receiver_id: myId,
    group_id: isGroup ? conversationId : undefined,
    conversation_type: isGroup ? 'group' : 'direct',
  });
}

export async function markAsRead(messageId: string, senderId: string): Promise<void> {
  await database.updateMessageRead(messageId);
  const message = await database.getMessage(messageId);
  messagingSocketService.sendMessageRead({
    message_id: messageId,
    sender_id: senderId,
    reader_id: currentUserHelper.getCurrentUserId(),
    group_id: message?.group_id ?? undefined,
  });
}
