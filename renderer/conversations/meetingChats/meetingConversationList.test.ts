import { beforeEach, expect, it } from 'vitest';
import {
  addOrganizerMeetingConversation,
  applyLatestMeetingMessages,
  applyMeetingChatMessage,
  clearMeetingConversation,
  type MeetingConversationEntry,
  meetingChatListRows,
  mergeMeetingConversations,
  readMeetingConversations,
  removeMeetingConversations,
  replaceMeetingConversations,
  setMeetingConversationStatus,
} from './index';

const meeting = { id: 'm1', title: 'Equipo', status: 'live', startsAt: 1, endsAt: 9 } as const;
const message = { meetingId: 'm1', id: 'a', preview: 'Hola', senderId: 'bea', sentAt: 100 };

const entry = () => readMeetingConversations('ana')[0] as MeetingConversationEntry;
const listed = () => meetingChatListRows('ana').map(({ id }) => id);

beforeEach(() => {
  localStorage.clear();
  addOrganizerMeetingConversation('ana', meeting, 50);
});

it('lists the chat of a meeting for its account alone', () => {
  expect(meetingChatListRows('ana')).toMatchObject([
    { id: 'meeting_m1', user_id: 'm1', username: 'Equipo', last_message_time: 50 },
  ]);
  expect(meetingChatListRows('bea')).toEqual([]);
  expect(meetingChatListRows(null)).toEqual([]);
  localStorage.setItem('kolo_meeting_convos_ana', '{broken');
  expect(meetingChatListRows('ana')).toEqual([]);
});

it('counts what others write, once', () => {
  const isMine = false;
  expect(applyMeetingChatMessage('ana', { ...message, isMine })).toBe(true);
  applyMeetingChatMessage('ana', { ...message, isMine });
  applyMeetingChatMessage('ana', { ...message, id: 'b', preview: 'Yo', isMine: true });
  expect(entry()).toMatchObject({ lastMessagePreview: 'Yo', unreadCount: 1 });
  expect(applyMeetingChatMessage('ana', { ...message, meetingId: 'm2', isMine })).toBe(false);
  expect(listed()).toEqual(['meeting_m1']);
});

it('takes newer messages of a batch, and leaves what is unread', () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  const older = { ...message, id: 'b', sentAt: 99 };
  expect(applyLatestMeetingMessages('ana', [older, message])).toBe(false);
  expect(applyLatestMeetingMessages('ana', [{ ...message, id: 'c', preview: 'Ya' }])).toBe(true);
  expect(entry()).toMatchObject({ lastMessagePreview: 'Ya', unreadCount: 1 });
});

it('hides a deleted chat until somebody writes there again', () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  expect(clearMeetingConversation('ana', 'm1')).toBe(true);
  const { deletedUpTo: _mark, ...fresh } = entry();
  mergeMeetingConversations('ana', [fresh]);
  expect(listed()).toEqual([]);
  applyMeetingChatMessage('ana', { ...message, id: 'b', sentAt: 101, isMine: false });
  expect(listed()).toEqual(['meeting_m1']);
  expect(entry().unreadCount).toBe(1);

  clearMeetingConversation('ana', 'm1');
  replaceMeetingConversations('ana', [fresh]);
  expect(listed()).toEqual(['meeting_m1']);
});

it('drops a meeting that is over, unless somebody wrote there', () => {
  expect(setMeetingConversationStatus('ana', 'm1', 'ended')).toBe(true);
  expect(setMeetingConversationStatus('ana', 'm1', 'ended')).toBe(false);
  expect(listed()).toEqual([]);
  applyMeetingChatMessage('ana', { ...message, isMine: true });
  expect(listed()).toEqual(['meeting_m1']);
  removeMeetingConversations('ana', ['m1']);
  expect(readMeetingConversations('ana')).toEqual([]);
});
