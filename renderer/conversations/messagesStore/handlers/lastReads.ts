/*
 * Turns the times up to which others have read into read marks on stored messages and on the
 * messages in the state. A payload's entries are split by key: meetings are handled at once,
 * direct chats are applied straight away, and group times wait in a shared map until the interval
 * runs. Both of the latter go through the same path, which loads the newest messages of a
 * conversation, works out a map of changes, writes it to the database and then to the state.
 * Conversations where something changed are listed again together at the end.
 */
import type { MessageRow } from '../../../../bridge';
import { atIntervals } from '../../../core/helpers';
import { logger } from '../../../core/log';
import { asList, asRecord, safeJsonParse } from '../../../core/net';
import { currentAccountId } from '../../../core/session';
import { GroupsDB, holdAccount, MessagesDatabase } from '../../../store';
import { markMeetingConversationRead } from '../../meetingChats';
import { messagesService, untilTurnsEnd } from '../../messages';
import { changeMessages } from '../messageList';
import { listAgain } from './catchingUp';
import type { HandlerNeeds } from './needs';

/** Older messages keep their marks until the next synchronisation. */
const MOST_MESSAGES = 100;

const GATHERED_MS = 1000;
const MEETING_START = 'meeting_';

const database = MessagesDatabase.getInstance();

/** Told in chats of two as one time, in groups by reader. */
type Reads = number | Record<string, unknown>;

/**
 * Up to when the others have read: the own messages until then get their marks. What this person has read
 * on another device is read here, too. In a large group everybody reads at once, and each changes all messages:
 * what comes within a second is gathered.
 */
export function createLastReads(needs: HandlerNeeds) {
  // Keyed by the whole group key, with the reader times merged so far. It lives as long as the
  // handler and is emptied on each run.
  const waiting = new Map<string, Record<string, unknown>>();
  const groups = atIntervals(GATHERED_MS, () => {
    // Copied before clearing, because applying is asynchronous: times that arrive meanwhile start
    // a new batch and aren't lost with this one.
    const gathered = [...waiting];
    waiting.clear();
    void applyAll(needs, gathered);
  });
  return {
    async lastReadSync(payload: unknown): Promise<void> {
      const { last_reads, reader_id: readerId } = asRecord(payload);
      const entries = Object.entries(asRecord(last_reads));
      logger.messaging.log('🔄 [MessagesStore] last_read_sync recibido:', entries.length);
      const direct: [string, number][] = [];
      for (const [key, reads] of entries) {
        if (key.startsWith(MEETING_START)) {
          const meetingId = key.slice(MEETING_START.length);
          if (readerId === currentAccountId()) takeOverMeeting(needs, meetingId, Number(reads));
          continue;
        }
        if (typeof reads === 'number' && !isOfGroup(key)) direct.push([key, reads]);
        // Merged by reader, the later payload winning: { a: 5 } followed by { b: 7 } waits as { a:
        // 5, b: 7 }.
        if (isOfGroup(key)) waiting.set(key, { ...waiting.get(key), ...asRecord(reads) });
      }
      if (waiting.size > 0) groups.call();
      await applyAll(needs, direct, readerId);
    },
    cancel: groups.cancel,
  };
}

async function applyAll(
  needs: HandlerNeeds,
  entries: [key: string, reads: Reads][],
  readerId?: unknown,
): Promise<void> {
  const changed: string[] = [];
  for (const [key, reads] of entries) {
    // Caught for each conversation, so that one failure doesn't keep the rest from getting their
    // marks.
    try {
      if (await applyReads(needs, conversationIdOf(key), reads, readerId)) {
        changed.push(conversationIdOf(key));
      }
    } catch (error) {
      logger.messaging.error('❌ [MessagesStore] Error procesando last_read_sync para', key, error);
    }
  }
  listAgain(needs.get, changed);
}

/** Answers whether that changed anything. */
async function applyReads(
  needs: HandlerNeeds,
  id: string,
  reads: Reads,
  readerId: unknown,
): Promise<boolean> {
  const checkAccount = holdAccount();
  await untilTurnsEnd();
  checkAccount();
  const messages = await messagesService.getMessages(id, MOST_MESSAGES, 0);
  checkAccount();
  const myId = currentAccountId() ?? '';
  const isGroup = typeof reads === 'object';
  const isMine = !isGroup && readerId === myId;
  // In a direct chat this is false unless the reader is this person, and false then fails the
  // number check below. A group without an entry for this person gives undefined, with the same
  // result.
  const ownTime = isGroup ? reads[myId] : isMine && reads;
  const isTakenOver =
    typeof ownTime === 'number' && (await takeOverReading(needs, id, messages, ownTime));
  // This person's own reading says nothing about the other side, so the own messages must not be
  // marked from it.
  if (isMine) return isTakenOver;
  const own = messages.filter(({ is_local, send_status }) => {
    return is_local === 1 && send_status !== 'pending' && send_status !== 'failed';
  });
  const changes = isGroup
    ? groupMarks(own, reads, await countOthers(id, reads))
    : directMarks(own, reads);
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

/** The person has read its chat on another device. Its messages aren't kept here. */
function takeOverMeeting({ get }: HandlerNeeds, meetingId: string, readUntil: number): void {
  const isChanged = markMeetingConversationRead(currentAccountId(), meetingId, readUntil);
  if (isChanged) void get().reloadGroupsAndMeetings();
}

function isOfGroup(key: string): boolean {
  return key.startsWith('group_');
}

function conversationIdOf(key: string): string {
  // Only a prefix at the start goes: 'group_42' becomes '42', and a key without one stays as it
  // is.
  return key.replace(/^(group|direct)_/, '');
}

type Changes = Map<string, Partial<MessageRow>>;

function directMarks(own: MessageRow[], readUntil: number): Changes {
  // Leaving out what is already read makes a repeated time yield an empty map, so nothing counts
  // as changed.
  const read = own.filter((message) => message.sent_at <= readUntil && message.read !== 1);
  return new Map(read.map(({ id }) => [id, { read: 1, delivered: 1 }]));
}

/** A group has read a message when all others have. */
function groupMarks(own: MessageRow[], times: Record<string, unknown>, others: number): Changes {
  const changes: Changes = new Map();
  const everybody = othersIn(times);
  for (const message of own) {
    // With times { a: 50, b: 80 }, a message sent at 60 has only b as reader; with two others it
    // isn't read by all until a reaches 60.
    const readers = everybody.filter((userId) => Number(times[userId]) >= message.sent_at);
    // Without the check for more than zero, a group with no known others would count as read,
    // since 0 >= 0.
    const isReadByAll = others > 0 && readers.length >= others && message.read !== 1;
    const marks: Partial<MessageRow> = {
      ...(!isSameSet(readers, message.read_by) && { read_by: JSON.stringify(readers) }),
      ...(isReadByAll && { read: 1, delivered: 1 }),
    };
    // Messages without new marks stay out of the map, whose size tells the caller whether anything
    // changed.
    if (Object.keys(marks).length > 0) changes.set(message.id, marks);
  }
  return changes;
}

/** Neither the stored members nor the service's times need be complete. */
async function countOthers(groupId: string, times: Record<string, unknown>): Promise<number> {
  const members = await GroupsDB.getInstance().getGroupMembers(groupId);
  const known = members.filter(({ user_id }) => user_id !== currentAccountId());
  // The larger count wins, so a short list can't mark a message too early: three stored members
  // and four in the times make four.
  return Math.max(known.length, othersIn(times).length);
}

function othersIn(times: Record<string, unknown>): string[] {
  return Object.keys(times).filter((userId) => userId !== currentAccountId());
}

function isSameSet(readers: string[], stored: string | null | undefined): boolean {
  // Compared as strings, since the readers come from object keys. Order doesn't matter; equal size
  // plus every reader found means the same set.
  const before = new Set(asList(stored && safeJsonParse(stored)).map(String));
  return before.size === readers.length && readers.every((reader) => before.has(reader));
}
