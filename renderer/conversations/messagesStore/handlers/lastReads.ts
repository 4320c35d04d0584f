import type { MessageRow } from '../../../../bridge';
import { logger } from '../../../core/log';
import { asRecord, safeJsonParse } from '../../../core/net';
import { currentAccountId } from '../../../core/session';
import { GroupsDB, MessagesDatabase } from '../../../store';
import { messagesService } from '../../messages';
import { changeMessages } from '../messageList';
import type { HandlerNeeds } from './needs';

/** Older messages keep their marks until the next synchronisation. */
const MOST_MESSAGES = 100;

const database = MessagesDatabase.getInstance();

/** Up to when the others have read: the own messages until then get their marks. */
export async function lastReadSync(needs: HandlerNeeds, payload: unknown): Promise<void> {
  const { last_reads, reader_id: readerId } = asRecord(payload);
  const entries = Object.entries(asRecord(last_reads));
  logger.messaging.log('🔄 [MessagesStore] last_read_sync recibido:', entries.length);
  for (const [key, reads] of entries) {
    try {
      await applyReads(needs, key, reads, readerId);
    } catch (error) {
      logger.messaging.error('❌ [MessagesStore] Error procesando last_read_sync para', key, error);
    }
  }
  const { loadConversations, refreshConversation } = needs.get();
  const [only] = entries;
  if (entries.length > 1) void loadConversations();
  else if (only) void refreshConversation(conversationIdOf(only[0]));
}

async function applyReads(
  needs: HandlerNeeds,
  key: string,
  reads: unknown,
  readerId: unknown,
): Promise<void> {
  const id = conversationIdOf(key);
  const isGroup = key.startsWith('group_') && typeof reads === 'object' && reads !== null;
  if (!isGroup && typeof reads !== 'number') return;
  if (!isGroup && readerId === currentAccountId()) {
    logger.messaging.log(
      '⏭️ [MessagesStore] last_read de',
      id,
      'es mío desde otro aparato: no toca mis tics',
    );
    return;
  }
  const messages = await messagesService.getMessages(id, MOST_MESSAGES, 0);
  const own = messages.filter((message) => message.is_local === 1);
  const changes = isGroup
    ? groupMarks(own, asRecord(reads), await countOthers(id, asRecord(reads)))
    : directMarks(own, reads as number);
  for (const [messageId, marks] of changes) await database.updateMessage(messageId, marks);
  needs.set((state) => ({ messages: changeMessages(state.messages, changes) }));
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
