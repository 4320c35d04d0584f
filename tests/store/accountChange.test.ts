// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { GroupRow } from '../../bridge';
import { messageRow } from '../../main/store/testing';
import type { MeetingDraft } from '../../renderer/core/meetings';
import { contactsService } from '../../renderer/people';
import {
  fetchMissingPeople,
  GroupsDB,
  MeetingsDatabase,
  MessagesDatabase,
} from '../../renderer/store';
import { meeting, serviceWith } from './meetingFixtures';
import { openStore, type TestStore } from './openStore';

const messages = MessagesDatabase.getInstance();
const groups = GroupsDB.getInstance();
const meetings = MeetingsDatabase.getInstance();
let store: TestStore;
let rowsOfBea: unknown[][];

const group: GroupRow = {
  id: 'g1',
  name: 'Equipo',
  created_by: 'ana',
  created_at: 1,
  updated_at: 1,
};
const leo = { group_id: 'g1', user_id: 'leo', username: 'leo' };

/** Ana and Bea use this computer, chat with each other, and share a group and a meeting. */
beforeEach(async () => {
  store = openStore();
  for (const account of ['ana', 'bea']) {
    await store.signIn(account);
    for (const sender_id of ['ana', 'bea']) {
      const is_local = sender_id === account ? 1 : 0;
      await messages.insertMessage(messageRow(`of ${sender_id}`, { sender_id, is_local, read: 0 }));
    }
    await messages.updateMessage('of bea', { text: `Como lo ve ${account}` });
    await groups.insertGroup(group);
    await groups.addGroupMember({ ...leo, joined_at: 1 });
    const unknown = { display_name: null, avatar_url: null, preferred_language: null };
    await groups.cacheMember({ ...leo, ...unknown, is_online: 0, cached_at: 1 });
    await meetings.upsertMeeting(meeting('m1', { endsAt: 1, passcode: `de ${account}` }));
  }
  rowsOfBea = store.rows();
  await store.signIn('ana');
});

afterEach(() => {
  store.close();
});

const ofAna = meeting('m1', { title: 'De Ana', participants: [{ key: 'leo', role: 'attendee' }] });

it.each<[string, () => Promise<unknown>]>([
  ['a new message', () => messages.insertMessage(messageRow('new', { is_local: 0, read: 0 }))],
  ['a read conversation', () => messages.markConversationAsRead('ana_bea')],
  ['an emptied conversation', () => messages.clearConversation('ana_bea')],
  ['corrected previews', () => messages.recalculateConversationPreviews()],
  ['a changed profile', () => groups.updateMemberProfile('leo', 'leon', 'León')],
  ['a meeting', () => meetings.upsertMeeting(ofAna)],
  ['a listing', () => meetings.replaceAll([ofAna, meeting('m2')], { from: 0 })],
  ['forgotten meetings', () => meetings.prune()],
])('keeps what is left of %s from the account that comes next', async (_name, work) => {
  let hasChanged = false;
  store.afterAnswer = async () => {
    if (hasChanged) return;
    hasChanged = true;
    await store.signIn('bea');
  };
  await work().catch(() => undefined);
  expect(hasChanged).toBe(true);
  expect(store.rows()).toEqual(rowsOfBea);
});

describe('an answer of the service that comes after the account has changed', () => {
  const meanwhile = () => store.signIn('bea');

  it('brings no profiles of members', async () => {
    fetchMissingPeople.handIn((ids) => contactsService.getUsersInfoByIds(ids));
    vi.stubGlobal('fetch', async () => {
      await store.signIn('bea');
      return Response.json({ data: [{ id: 'zoe', username: 'zoe' }] });
    });
    await groups.cacheGroupMembersBatch('g1', ['zoe']);
    expect(store.rows()).toEqual(rowsOfBea);
  });

  it.each([
    { success: true, data: [meeting('m1', { title: 'De Ana' })] },
    { success: false, error: 'MEETING_REQUEST_FAILED' },
  ])('is the list of meetings as it came: $success', async (answer) => {
    const service = serviceWith({ listMeetings: answer }, { meanwhile });
    expect(await service.listMeetings({ from: 0 })).toBe(answer);
    expect(store.rows()).toEqual(rowsOfBea);
  });

  it('changes no meeting', async () => {
    const service = serviceWith(
      {
        createMeeting: { success: true, data: meeting('m2') },
        getMeeting: { success: false, error: 'NOT_FOUND' },
        regeneratePasscode: { success: true, data: '5678' },
      },
      { meanwhile },
    );
    for (const ask of [
      () => service.createMeeting({} as MeetingDraft),
      () => service.getMeeting('m1'),
      () => service.regeneratePasscode('m1'),
    ]) {
      await store.signIn('ana');
      await ask();
      expect(store.rows()).toEqual(rowsOfBea);
    }
  });
});
