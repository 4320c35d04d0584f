import { afterEach, expect, it, vi } from 'vitest';
import { readMeetingConversations, useMessagesStore } from '../conversations';
import type { MeetingRecord } from '../core/meetings';
import { signInAs } from '../core/testing';
import { ContactsStore } from '../people';
import { clearChatsPlannedBy, clearNewChatsOfBlocked } from './clearChatsPlannedBy';
import { MeetingsStore } from './store';

afterEach(() => {
  signInAs(null);
  localStorage.clear();
  vi.restoreAllMocks();
});

it.each([
  ['somebody who is blocked now', () => clearChatsPlannedBy('eva'), 'ana'],
  ['who was blocked before', clearNewChatsOfBlocked, 'bea'],
])('takes the plans of %s off the list of chats, where nobody has written yet', async (...row) => {
  const [, clear, account] = row;
  signInAs(account);
  ContactsStore.setState({ bloqueados: new Set(['eva']) });
  const plans = [
    ['offer', 'eva', null],
    ['talked about', 'eva', 5],
    ['plan', 'ben', null],
  ] as const;
  const chats = plans.map(([id, , lastMessageTime]) => ({ id, lastMessageTime }));
  localStorage.setItem(`kolo_meeting_convos_${account}`, JSON.stringify(chats));
  const meetings = plans.map(([id, organizerUserId]) => ({ id, organizerUserId }));
  const read = vi.spyOn(MeetingsStore.getState(), 'fetchAllMeetings');
  read.mockResolvedValue(meetings as MeetingRecord[]);
  const reload = vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();

  await clear();
  expect(readMeetingConversations(account).map(({ deletedUpTo }) => deletedUpTo)).toEqual([
    0,
    undefined,
    undefined,
  ]);
  expect(reload).toHaveBeenCalledOnce();
  // Nothing has come since, so that the service is asked for nothing.
  const ask = vi.spyOn(ContactsStore.getState(), 'recargarBloqueados').mockResolvedValue();
  ContactsStore.setState({ bloqueados: null });
  await clearNewChatsOfBlocked();
  expect(ask).not.toHaveBeenCalled();
  expect(read).toHaveBeenCalledOnce();
});
