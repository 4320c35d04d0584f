import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { readMeetingConversations, useMessagesStore } from '../conversations';
import type { MeetingRecord } from '../core/meetings';
import { signInAs } from '../core/testing';
import { clearChatsPlannedBy } from './clearChatsPlannedBy';
import { MeetingsStore } from './store';

beforeEach(() => signInAs('ana'));
afterEach(() => {
  signInAs(null);
  localStorage.clear();
  vi.restoreAllMocks();
});

it('takes what somebody has planned off the list of chats, where nobody has written yet', async () => {
  const plans = [
    ['offer', 'eva', null],
    ['talked about', 'eva', 5],
    ['plan', 'ben', null],
  ] as const;
  const chats = plans.map(([id, , lastMessageTime]) => ({ id, lastMessageTime }));
  localStorage.setItem('kolo_meeting_convos_ana', JSON.stringify(chats));
  const meetings = plans.map(([id, organizerUserId]) => ({ id, organizerUserId }));
  const read = vi.spyOn(MeetingsStore.getState(), 'fetchAllMeetings');
  read.mockResolvedValue(meetings as MeetingRecord[]);
  const reload = vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();

  await clearChatsPlannedBy('eva');
  expect(readMeetingConversations('ana').map(({ deletedUpTo }) => deletedUpTo)).toEqual([
    0,
    undefined,
    undefined,
  ]);
  expect(reload).toHaveBeenCalledOnce();
});
