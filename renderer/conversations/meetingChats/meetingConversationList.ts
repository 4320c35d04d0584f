import type { MeetingRecord, MeetingRole, MeetingStatus } from '../../core/meetings';
import { asList } from '../../core/net';
import { storage } from '../../core/storage';
import {
  keepMeetingChatWords,
  type MeetingChatWords,
  readMeetingChatWords,
  storeMeetingChatWords,
} from '../../store';
import type { ConversationSummary } from '../conversationSummary';

const KEY_START = 'kolo_meeting_convos_';

/**
 * The chat of a meeting, as the conversation list shows it. Its messages are not kept here, and its words
 * are only given to be stored.
 */
export interface MeetingConversationEntry extends MeetingChatWords {
  /** The meeting's id. */
  id: string;
  /** "meeting_" and the meeting's id, unless the service says otherwise. */
  conversationId: string;
  status: MeetingStatus;
  myRole: MeetingRole;
  /** In milliseconds, like all times here; 0 when unknown. */
  startsAt: number;
  endsAt: number;
  lastMessageId: string | null;
  lastMessageTime: number | null;
  /** Of others, not read yet. */
  unreadCount: number;
  updatedAt: number;
  createdAt: number;
  /** The person took the chat off the list when its newest message had this time. */
  deletedUpTo?: number | null;
}

export interface MeetingMessage {
  meetingId: string;
  id: string;
  preview: string;
  sentAt: number;
}

type UserId = string | null | undefined;

/**
 * The list lies in the page's storage, a key for each account, where all windows find it. Each
 * operation reads it, changes it and writes it whole, without a wait in between. That storage is not
 * encrypted, so the words go into the account's database.
 */
export function readMeetingConversations(userId: UserId): MeetingConversationEntry[] {
  const entries = userId && storage.getObject<unknown>(KEY_START + userId);
  return asList(entries) as MeetingConversationEntry[];
}

/** By their ids: an older answer of the service may still name them. */
const takenBack = new Set<string | null>();

function writeMeetingConversations(userId: UserId, list: MeetingConversationEntry[]): void {
  if (!userId) return;
  const entries = list.map((entry) =>
    takenBack.has(entry.lastMessageId)
      ? { ...entry, lastMessageId: null, lastMessagePreview: '' }
      : entry,
  );
  const withWords = entries.filter(hasWords);
  // Before the other windows learn of the change, and look for them.
  if (withWords.length > 0) void storeMeetingChatWords(withWords);
  storage.setObject(KEY_START + userId, entries.map(withoutSecrets));
}

/** Earlier versions also wrote down who had written last. */
type StoredEntry = MeetingConversationEntry & { lastMessageSenderId?: unknown };

function withoutSecrets(entry: StoredEntry): Partial<MeetingConversationEntry> {
  const { title: _, lastMessagePreview: __, lastMessageSenderId: ___, ...rest } = entry;
  return rest;
}

function hasWords({ title, lastMessagePreview }: MeetingConversationEntry): boolean {
  return title !== undefined || lastMessagePreview !== undefined;
}

export function isMeetingConversationsKey(key: string | null): boolean {
  return key?.startsWith(KEY_START) ?? false;
}

/** Also chats that the person took off the list come back. */
export function replaceMeetingConversations(
  userId: UserId,
  entries: MeetingConversationEntry[],
): void {
  void keepMeetingChatWords(entries.map(({ id }) => id));
  writeMeetingConversations(userId, entries);
}

/** What the person took off the list stays off. */
export function mergeMeetingConversations(
  userId: UserId,
  entries: MeetingConversationEntry[],
): void {
  const merged = new Map(readMeetingConversations(userId).map((entry) => [entry.id, entry]));
  for (const entry of entries) {
    const deletedUpTo = merged.get(entry.id)?.deletedUpTo ?? entry.deletedUpTo;
    merged.set(entry.id, { ...entry, deletedUpTo });
  }
  writeMeetingConversations(userId, [...merged.values()]);
}

export function removeMeetingConversations(userId: UserId, meetingIds: string[]): void {
  const entries = readMeetingConversations(userId);
  const kept = entries.filter(({ id }) => !meetingIds.includes(id));
  if (kept.length < entries.length) replaceMeetingConversations(userId, kept);
}

/** For meetings that were just made or read: those that weren't in the list come into it. */
export function takeMeetingConversations(
  userId: UserId,
  meetings: Pick<
    MeetingRecord,
    'id' | 'title' | 'status' | 'startsAt' | 'endsAt' | 'organizerUserId'
  >[],
  time = Date.now(),
): void {
  const entries = new Map(readMeetingConversations(userId).map((entry) => [entry.id, entry]));
  const taken = meetings.map(({ id, title, status, startsAt, endsAt, organizerUserId }) => {
    const myRole: MeetingRole = organizerUserId === userId ? 'organizer' : 'attendee';
    const entry = entries.get(id) ?? {
      ...emptyEntry(id),
      myRole,
      updatedAt: time,
      createdAt: time,
    };
    return { ...entry, title, status, startsAt, endsAt };
  });
  mergeMeetingConversations(userId, taken);
}

function emptyEntry(id: string): MeetingConversationEntry {
  return {
    id,
    conversationId: `meeting_${id}`,
    status: 'scheduled',
    myRole: 'attendee',
    startsAt: 0,
    endsAt: 0,
    lastMessageId: null,
    lastMessageTime: null,
    unreadCount: 0,
    updatedAt: 0,
    createdAt: 0,
  };
}

/** Leaves only which chats the person took off the list. */
export function forgetMeetingConversations(userId: UserId): void {
  const hidden = readMeetingConversations(userId).filter(({ deletedUpTo }) => deletedUpTo != null);
  writeMeetingConversations(
    userId,
    hidden.map(({ id, deletedUpTo }) => ({ ...emptyEntry(id), deletedUpTo })),
  );
}

/** Like the next ones, answers whether anything changed. */
export function setMeetingConversationStatus(
  userId: UserId,
  meetingId: string,
  status: MeetingStatus,
): boolean {
  return changeEntry(userId, meetingId, (entry) => entry.status !== status && { status });
}

/** Not if something newer has come since `readUntil`. */
export function markMeetingConversationRead(
  userId: UserId,
  meetingId: string,
  readUntil = Number.POSITIVE_INFINITY,
): boolean {
  return changeEntry(userId, meetingId, ({ unreadCount, lastMessageTime }) => {
    const isRead = unreadCount !== 0 && (lastMessageTime ?? 0) <= readUntil;
    return isRead && { unreadCount: 0 };
  });
}

/** Takes the chat off the list, until somebody writes there again. */
export function clearMeetingConversation(userId: UserId, meetingId: string): boolean {
  return changeEntry(userId, meetingId, ({ lastMessageTime }) => ({
    deletedUpTo: lastMessageTime ?? 0,
    unreadCount: 0,
  }));
}

/** By the meetings' ids: when the line last brought a message, by this computer's clock. */
const heardAt = new Map<string, number>();

export function hasHeardSince(meetingId: string, time: number): boolean {
  return (heardAt.get(meetingId) ?? Number.NEGATIVE_INFINITY) >= time;
}

/** A message alone makes no entry: only who takes part in the meeting has one. */
export function applyMeetingChatMessage(
  userId: UserId,
  message: MeetingMessage & { isMine: boolean },
): boolean {
  heardAt.set(message.meetingId, Date.now());
  return changeEntry(userId, message.meetingId, (entry) => {
    // The service may deliver it again.
    const isCounted = message.isMine || entry.lastMessageId === message.id;
    return {
      ...asLastMessage(message, entry),
      unreadCount: entry.unreadCount + (isCounted ? 0 : 1),
    };
  });
}

/** Newest messages, of which the unread ones are counted elsewhere. */
export function applyLatestMeetingMessages(userId: UserId, messages: MeetingMessage[]): boolean {
  const changes = messages.map((message) =>
    changeEntry(userId, message.meetingId, (entry) => {
      const isNews =
        (entry.lastMessageTime ?? 0) <= message.sentAt && entry.lastMessageId !== message.id;
      return isNews && asLastMessage(message, entry);
    }),
  );
  return changes.includes(true);
}

/**
 * A message says something else now, or was taken back (null). Answers whether it was the newest one of its chat.
 * What stood before it only the service knows; until that has told it the chat keeps its place.
 */
export function correctMeetingMessage(
  userId: UserId,
  messageId: string,
  text: string | null,
): boolean {
  if (text === null) takenBack.add(messageId);
  const entry = readMeetingConversations(userId).find(
    ({ lastMessageId }) => lastMessageId === messageId,
  );
  if (!entry) return false;
  return changeEntry(userId, entry.id, () => ({ lastMessagePreview: text ?? '' }));
}

export async function meetingChatListRows(userId: UserId): Promise<ConversationSummary[]> {
  const words = await readMeetingChatWords();
  const entries = readMeetingConversations(userId);
  // Those of an earlier version still hold them.
  const holdsSecrets = (entry: StoredEntry) => hasWords(entry) || 'lastMessageSenderId' in entry;
  if (entries.some(holdsSecrets)) writeMeetingConversations(userId, entries);
  return entries
    .map((entry) => ({ ...words.get(entry.id), ...entry }))
    .filter(isMeetingConversationVisible)
    .map((entry) => ({
      id: entry.conversationId,
      user_id: entry.id,
      username: entry.title ?? '',
      last_message: entry.lastMessagePreview || null,
      last_message_time: entry.lastMessageTime ?? entry.updatedAt,
      unread_count: entry.unreadCount,
      last_message_is_local: 0,
      last_message_delivered: 0,
      last_message_read: 0,
      isOnline: false,
      is_meeting: true,
      meeting_id: entry.id,
      meeting_status: entry.status,
    }));
}

/** Of a meeting that is over, only a chat with something to read is worth a place. */
function isMeetingConversationVisible(entry: MeetingConversationEntry): boolean {
  const { deletedUpTo, lastMessagePreview, lastMessageTime, status, unreadCount } = entry;
  const isDeleted = deletedUpTo != null && (lastMessageTime ?? 0) <= deletedUpTo;
  if (isDeleted) return false;
  if (status !== 'ended' && status !== 'cancelled') return true;
  return Boolean(lastMessageTime || lastMessagePreview || unreadCount);
}

function changeEntry(
  userId: UserId,
  meetingId: string,
  change: (entry: MeetingConversationEntry) => Partial<MeetingConversationEntry> | false,
): boolean {
  const entries = readMeetingConversations(userId);
  const index = entries.findIndex(({ id }) => id === meetingId);
  const entry = entries[index];
  const changes = entry && change(entry);
  if (!changes) return false;
  writeMeetingConversations(userId, entries.with(index, { ...entry, ...changes }));
  return true;
}

function asLastMessage(
  { id, preview, sentAt }: MeetingMessage,
  { updatedAt }: MeetingConversationEntry,
): Partial<MeetingConversationEntry> {
  return {
    lastMessageId: id,
    lastMessagePreview: preview,
    lastMessageTime: sentAt,
    updatedAt: sentAt || updatedAt,
  };
}
