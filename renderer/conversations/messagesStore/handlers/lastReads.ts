import type { MessageRow } from '../../../../bridge';
import { logger } from '../../../core/log';
import { asRecord, safeJsonParse } from '../../../core/net';
import { currentAccountId } from '../../../core/session';
import { GroupsDB, holdAccount, MessagesDatabase } from '../../../store';
import { messagesService, untilTurnsEnd } from '../../messages';
import { changeMessages } from '../messageList';
import type { HandlerNeeds } from './needs';

/** Older messages keep their marks until the next synchronisation. */
const MOST_MESSAGES = 100;

const database = MessagesDatabase.getInstance();

/**
 * Up to when the others have read: the own messages until then get their marks. What this person has read
 * on another device is read here, too.
 */
export async function lastReadSync(needs: HandlerNeeds, payload: unknown): Promise<void> {
  const { last_reads, reader_id: readerId } = asRecord(payload);
  const entries = Object.entries(asRecord(last_reads));
  logger.messaging.log('🔄 [MessagesStore] last_read_sync recibido:', entries.length);
  const changed: string[] = [];
  for (const [key, reads] of entries) {
    try {
      if (await applyReads(needs, key, reads, readerId)) changed.push(conversationIdOf(key));
    } catch (error) {
      logger.messaging.error('❌ [MessagesStore] Error procesando last_read_sync para', key, error);
    }
  }
  const { loadConversations, refreshConversation } = needs.get();
  const [first] = changed;
  if (changed.length > 1) void loadConversations(changed);
  else if (first) void refreshConversation(first);
}

/** Answers whether that changed anything. */
async function applyReads(
  needs: HandlerNeeds,
  key: string,
  reads: unknown,
  readerId: unknown,
): Promise<boolean> {
  const id = conversationIdOf(key);
  const isGroup = key.startsWith('group_') && typeof reads === 'object' && reads !== null;
  if (!isGroup && typeof reads !== 'number') return false;
  const checkAccount = holdAccount();
  await untilTurnsEnd();
  checkAccount();
  const messages = await messagesService.getMessages(id, MOST_MESSAGES, 0);
  checkAccount();
  const myId = currentAccountId() ?? '';
  const isMine = !isGroup && readerId === myId;
  const ownTime = isGroup ? asRecord(reads)[myId] : isMine && reads;
  const isTakenOver =
    typeof ownTime === 'number' && (await takeOverReading(needs, id, messages, ownTime));
  if (isMine) return isTakenOver;
  const own = messages.filter(({ is_local, send_status }) => {
    return is_local === 1 && send_status !== 'pending' && send_status !== 'failed';
  });
  const changes = isGroup
    ? groupMarks(own, asRecord(reads), await countOthers(id, asRecord(reads)))
    : directMarks(own, reads as number);
  for (const [messageId, marks] of changes) await database.updateMessage(messageId, marks);
  needs.set((state) => ({ messages: changeMessages(state.messages, changes) }));
  return isTakenOver || changes.size > 0;
}

async function takeOverReading(
  { set }: HandlerNeeds,
  conversationId: string,
  messages: MessageRow[],
  readUntil: number,
): Promise<boolean> {
  const read = messages.filter(
    (message) => message.is_local === 0 && message.read !== 1 && message.sent_at <= readUntil,
  );
  if (read.length === 0) return false;
  await database.markConversationAsRead(conversationId, readUntil);
  const changes: Changes = new Map(read.map(({ id }) => [id, { read: 1, delivered: 1 }]));
  set((state) => ({ messages: changeMessages(state.messages, changes) }));
  return true;
}

function conversationIdOf(key: string): string {
  return key.replace(/^(group|direct)_/, '');
}

type Changes = Map<string, Partial<MessageRow>>;

function directMarks(own: MessageRow[], readUntil: number): Changes {
  const read = own.filter((message) => message.sent_at <= readUntil && message.read !== 1);
  return new Map(read.map(({ id }) => [id, { read: 1, delivered: 1 }]));
}

/** A group has read a message when all others have. */
function groupMarks(own: MessageRow[], times: Record<string, unknown>, others: number): Changes {
  const changes: Changes = new Map();
  for (const message of own) {
    const readers = othersIn(times).filter((userId) => Number(times[userId]) >= message.sent_at);
    const isReadByAll = others > 0 && readers.length >= others && message.read !== 1;
    const marks: Partial<MessageRow> = {
      ...(!isSameSet(readers, message.read_by) && { read_by: JSON.stringify(readers) }),
      ...(isReadByAll && { read: 1, delivered: 1 }),
    };
    if (Object.keys(marks).length > 0) changes.set(message.id, marks);
  }
  return changes;
}

/** Neither the stored members nor the service's times need be complete. */
async function countOthers(groupId: string, times: Record<string, unknown>): Promise<number> {
  const members = await GroupsDB.getInstance().getGroupMembers(groupId);
  const known = members.filter(({ user_id }) => user_id !== currentAccountId());
  return Math.max(known.length, othersIn(times).length);
}

function othersIn(times: Record<string, unknown>): string[] {
  return Object.keys(times).filter((userId) => userId !== currentAccountId());
}

function isSameSet(readers: string[], stored: string | null | undefined): boolean {
  const before = stored ? safeJsonParse(stored) : [];
  return (
    Array.isArray(before) &&
    before.length === readers.length &&
    readers.every((reader) => before.map(String).includes(reader))
  );
}
