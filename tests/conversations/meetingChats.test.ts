// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it } from 'vitest';
import {
  applyLatestMeetingMessages,
  applyMeetingChatMessage,
  clearMeetingConversation,
  correctMeetingMessage,
  meetingChatListRows,
  mergeMeetingConversations,
  readMeetingConversations,
  removeMeetingConversations,
  replaceMeetingConversations,
  setMeetingConversationStatus,
  takeMeetingConversations,
} from '../../renderer/conversations/meetingChats';
import { readMeetingChatWords } from '../../renderer/store';
import { openStore, type TestStore } from '../store/openStore';

/**
 * Where the list of Ana's account lies in localStorage. Some tests write there directly to set up
 * broken or older contents.
 */
const KEY = 'kolo_meeting_convos_ana';
const meeting = {
  id: 'm1',
  title: 'Equipo',
  status: 'live',
  startsAt: 1,
  endsAt: 9,
  organizerUserId: 'ana',
} as const;
const message = { meetingId: 'm1', id: 'a', preview: 'Hola', sentAt: 100 };

const rows = () => meetingChatListRows('ana');
const listed = async () => (await rows()).map(({ id }) => id);
let store: TestStore;

// Each test starts signed in, with one live meeting that nobody has written in; 50 is the time at
// which it was taken.
beforeEach(async () => {
  store = openStore();
  await store.signIn('ana');
  takeMeetingConversations('ana', [meeting], 50);
});

afterEach(() => {
  store.close();
  // The list outlives the store, so it has to be cleared too, or the next test would start with
  // this one's messages.
  localStorage.clear();
});

it('lists the chat of a meeting for its account alone', async () => {
  // While nobody has written, the time of taking serves as the time of the last message. The row's
  // id carries a prefix, and user_id the plain id of the meeting.
  expect(await rows()).toMatchObject([
    { id: 'meeting_m1', user_id: 'm1', username: 'Equipo', last_message_time: 50 },
  ]);
  expect(await meetingChatListRows('bea')).toEqual([]);
  expect(await meetingChatListRows(null)).toEqual([]);
  // Contents that cannot be parsed count as an empty list and do not throw.
  localStorage.setItem(KEY, '{broken');
  expect(await rows()).toEqual([]);
});

it('follows a meeting that is renamed, or over and planned anew, and keeps what was written', async () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  // Taking the meeting again changes its title and status but leaves message and unread count. It
  // stays listed though it has ended, because somebody wrote there.
  takeMeetingConversations('ana', [{ ...meeting, title: 'Cena', status: 'ended' }]);
  expect(await rows()).toMatchObject([
    { username: 'Cena', meeting_status: 'ended', last_message: 'Hola', unread_count: 1 },
  ]);
  const another = { ...meeting, id: 'm2', status: 'ended' } as const;
  // A meeting that is already over when first seen gets no row; planned anew, it does.
  takeMeetingConversations('ana', [another]);
  expect(await listed()).toEqual(['meeting_m1']);
  takeMeetingConversations('ana', [{ ...another, status: 'scheduled' }]);
  expect(await listed()).toEqual(['meeting_m1', 'meeting_m2']);
});

it('keeps the words in the encrypted database, also those that an earlier version left open', async () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  expect(localStorage.getItem(KEY)).not.toMatch(/Equipo|Hola/);
  const [entry] = readMeetingConversations('ana');
  const old = { ...entry, id: 'm2', title: 'Cena', lastMessagePreview: 'A las ocho' };
  // Puts title, text and sender into localStorage in the open, as older entries have them.
  localStorage.setItem(KEY, JSON.stringify([{ ...entry, lastMessageSenderId: 'bea' }, old]));
  // The first reading has to move the words out of localStorage, as the check inside the loop
  // shows; the second must then find them in the database.
  for (const _round of ['first', 'second']) {
    expect(await rows()).toMatchObject([
      { username: 'Equipo', last_message: 'Hola' },
      { username: 'Cena', last_message: 'A las ocho' },
    ]);
    expect(localStorage.getItem(KEY)).not.toMatch(/Cena|ocho|bea/);
  }
  removeMeetingConversations('ana', ['m1']);
  // Removing a meeting takes its words out of the database as well, so only those of m2 remain.
  expect([...(await readMeetingChatWords()).keys()]).toEqual(['m2']);
});

it('counts what others write, once', async () => {
  const isMine = false;
  expect(applyMeetingChatMessage('ana', { ...message, isMine })).toBe(true);
  // The same id a second time adds nothing, and Ana's own message becomes the last one without
  // being counted: unread stays at 1.
  applyMeetingChatMessage('ana', { ...message, isMine });
  applyMeetingChatMessage('ana', { ...message, id: 'b', preview: 'Yo', isMine: true });
  expect(await rows()).toMatchObject([{ last_message: 'Yo', unread_count: 1 }]);
  // A message for a meeting that is not in the list is refused, and makes no row.
  expect(applyMeetingChatMessage('ana', { ...message, meetingId: 'm2', isMine })).toBe(false);
  expect(await listed()).toEqual(['meeting_m1']);
});

it('takes newer messages of a batch, and leaves what is unread', async () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  const older = { ...message, id: 'b', sentAt: 99, preview: 'Antes' };
  // One is older, 99 against 100, and the other is known already, so nothing changes and the
  // answer is false.
  expect(applyLatestMeetingMessages('ana', [older, message])).toBe(false);
  expect(await rows()).toMatchObject([{ last_message: 'Hola' }]);
  // Another id at the same time of 100 is taken. Unread stays at 1, as a batch does not count what
  // it brings.
  expect(applyLatestMeetingMessages('ana', [{ ...message, id: 'c', preview: 'Ya' }])).toBe(true);
  expect(await rows()).toMatchObject([{ last_message: 'Ya', unread_count: 1 }]);
});

it('says what its newest message says now, and nothing once that was taken back', async () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  // Kept from before the correction, to play the late answer further down.
  const before = readMeetingConversations('ana');
  // Only the newest message is shown in the list, so correcting another one changes nothing.
  expect(correctMeetingMessage('ana', 'older', 'Hoy no')).toBe(false);
  expect(correctMeetingMessage('ana', 'a', 'La clave es 1234')).toBe(true);
  expect(await rows()).toMatchObject([{ last_message: 'La clave es 1234' }]);

  setMeetingConversationStatus('ana', 'm1', 'ended');
  expect(correctMeetingMessage('ana', 'a', null)).toBe(true);
  // The row stays without words and keeps its time of 100, although the meeting has ended.
  expect(await rows()).toMatchObject([{ last_message: null, last_message_time: 100 }]);
  // An answer that was on its way.
  const late = before.map((entry) => ({ ...entry, lastMessagePreview: 'La clave es 1234' }));
  // Merging must not bring back words that were taken back here in the meantime.
  mergeMeetingConversations('ana', late);
  expect(await rows()).toMatchObject([{ last_message: null }]);

  clearMeetingConversation('ana', 'm1');
  applyMeetingChatMessage('ana', { ...message, id: 'b', sentAt: 101, isMine: false });
  clearMeetingConversation('ana', 'm1');
  // Taking back a message in a deleted chat must not make that chat appear again.
  correctMeetingMessage('ana', 'b', null);
  expect(await listed()).toEqual([]);
});

it('hides a deleted chat until somebody writes there again', async () => {
  applyMeetingChatMessage('ana', { ...message, isMine: false });
  expect(clearMeetingConversation('ana', 'm1')).toBe(true);
  const [hidden] = readMeetingConversations('ana');
  // A copy without the mark of deletion, as a source that knows nothing of it would send.
  const fresh = { ...(hidden as NonNullable<typeof hidden>), deletedUpTo: undefined };
  // The merge keeps the mark that is stored here, so the chat stays hidden.
  mergeMeetingConversations('ana', [fresh]);
  expect(await listed()).toEqual([]);
  // Sent at 101, after the deleted message of 100, so the chat returns. Its count starts anew: 1,
  // not 2.
  applyMeetingChatMessage('ana', { ...message, id: 'b', sentAt: 101, isMine: false });
  expect(await rows()).toMatchObject([{ id: 'meeting_m1', unread_count: 1 }]);

  clearMeetingConversation('ana', 'm1');
  // Replacing takes the entries as they are given, unlike merging, so the deletion is gone with
  // the old list.
  replaceMeetingConversations('ana', [fresh]);
  expect(await listed()).toEqual(['meeting_m1']);
});

it('drops a meeting that is over, unless somebody wrote there', async () => {
  expect(setMeetingConversationStatus('ana', 'm1', 'ended')).toBe(true);
  // The answer tells whether something changed, so the same status a second time gives false.
  expect(setMeetingConversationStatus('ana', 'm1', 'ended')).toBe(false);
  expect(await listed()).toEqual([]);
  // Ana's own message is enough to list a meeting that is over.
  applyMeetingChatMessage('ana', { ...message, isMine: true });
  expect(await listed()).toEqual(['meeting_m1']);
  removeMeetingConversations('ana', ['m1']);
  // Removal leaves no entry at all, whereas a cleared chat keeps a hidden one with its mark.
  expect(readMeetingConversations('ana')).toEqual([]);
});
