import { parseMeetingRole, parseMeetingStatus } from '../../core/meetings';
import { finiteNumber, nonEmptyText } from '../../core/net';
import { storage } from '../../core/storage';
import {
  hasHeardSince,
  type MeetingConversationEntry,
  type MeetingMessage,
  mergeMeetingConversations,
  readMeetingConversations,
  removeMeetingConversations,
  replaceMeetingConversations,
} from '../meetingChats';
import { readSentTime } from '../messages';
import { changesOf, type SyncChanges, type SyncMeeting, type SyncMessage } from './syncAnswer';
import { MEETINGS_LISTED_KEY } from './syncKeyNames';
import type { SyncRun } from './syncRun';

const CONVERSATION_START = 'meeting_';

/** Where each field of an entry comes from. */
const SOURCES: Partial<Record<string, keyof SyncMeeting>> = {
  id: 'id',
  conversationId: 'conversation_id',
  title: 'title',
  status: 'state',
  myRole: 'my_role',
  startsAt: 'starts_at',
  endsAt: 'ends_at',
  lastMessageId: 'last_message_id',
  lastMessagePreview: 'last_message_preview',
  lastMessageTime: 'last_message_time',
  unreadCount: 'unread_count',
  updatedAt: 'updated_at',
  createdAt: 'created_at',
};

/** The first page of everything takes the place of the whole list; later pages add to it. */
export function applySyncMeetingList(
  items: SyncMeeting[],
  run: SyncRun,
  isFirstPage: boolean,
): void {
  run.checkAccount();
  const entries = items.map(meetingConversationFromSync);
  if (isFirstPage) replaceMeetingConversations(run.userId, entries);
  else mergeMeetingConversations(run.userId, entries);
  storage.setItem(MEETINGS_LISTED_KEY + run.userId, '1');
}

export function applySyncMeetingChanges(changes: SyncChanges<SyncMeeting>, run: SyncRun): void {
  run.checkAccount();
  const { updated, deleted } = changesOf(changes);
  const gone = updated.filter(({ is_deleted }) => is_deleted).map(({ id }) => id);
  removeMeetingConversations(run.userId, [...gone, ...deleted]);
  const stored = new Map(readMeetingConversations(run.userId).map((entry) => [entry.id, entry]));
  const entries = updated
    .filter(({ id, is_deleted }) => id && !is_deleted)
    .map((item) => {
      const entry = stored.get(item.id);
      return entry
        ? { ...entry, ...newsFor(entry, item, run.askedAt) }
        : meetingConversationFromSync(item);
    });
  mergeMeetingConversations(run.userId, entries);
}

export function meetingConversationFromSync(item: SyncMeeting): MeetingConversationEntry {
  const createdAt = finiteNumber(item.created_at) ?? 0;
  return {
    id: item.id,
    conversationId: nonEmptyText(item.conversation_id) ?? CONVERSATION_START + item.id,
    title: nonEmptyText(item.title) ?? '',
    status: parseMeetingStatus(item.state),
    myRole: parseMeetingRole(item.my_role),
    startsAt: finiteNumber(item.starts_at) ?? 0,
    endsAt: finiteNumber(item.ends_at) ?? 0,
    lastMessageId: nonEmptyText(item.last_message_id) ?? null,
    lastMessagePreview: nonEmptyText(item.last_message_preview) ?? null,
    lastMessageTime: readSentTime(item.last_message_time),
    unreadCount: finiteNumber(item.unread_count) ?? 0,
    updatedAt: finiteNumber(item.updated_at) ?? createdAt,
    createdAt,
  };
}

/** The newest message of each meeting's chat. */
export function lastMeetingMessages(messages: SyncMessage[]): MeetingMessage[] {
  const newest = new Map<string, MeetingMessage>();
  for (const message of messages) {
    const conversationId = nonEmptyText(message.conversation_id);
    if (!message.id || !conversationId?.startsWith(CONVERSATION_START)) continue;
    const meetingId = conversationId.slice(CONVERSATION_START.length);
    const sentAt = readSentTime(message.sent_at) ?? 0;
    if (sentAt < (newest.get(meetingId)?.sentAt ?? 0)) continue;
    const hasFile = Boolean(message.file_id || message.file_url);
    newest.set(meetingId, {
      meetingId,
      id: message.id,
      preview: nonEmptyText(message.text) ?? (hasFile ? '📎 Archivo' : ''),
      sentAt,
    });
  }
  return [...newest.values()];
}

/** The line may have brought a later message while the answer was on its way. */
function newsFor(
  entry: MeetingConversationEntry,
  item: SyncMeeting,
  askedAt: number,
): Partial<MeetingConversationEntry> {
  const told = toldFields(item);
  const { id, lastMessageId, lastMessagePreview, lastMessageTime, unreadCount, updatedAt } = entry;
  const isLater = (lastMessageTime ?? 0) > (told.lastMessageTime ?? 0);
  // Any other one that the answer lacks has been taken back.
  if (!isLater || !lastMessageId || !hasHeardSince(id, askedAt)) return told;
  const kept = { lastMessageId, lastMessagePreview, lastMessageTime };
  return { ...told, ...kept, unreadCount, updatedAt };
}

function toldFields(item: SyncMeeting): Partial<MeetingConversationEntry> {
  const fields = Object.entries(meetingConversationFromSync(item));
  return Object.fromEntries(fields.filter(([field]) => (SOURCES[field] ?? '') in item));
}
