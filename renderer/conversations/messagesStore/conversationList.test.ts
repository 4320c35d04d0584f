import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { signInAs } from '../../core/testing';
import { GroupsDB, MessagesDatabase, type StoredConversation, unknownName } from '../../store';
import { messagesService } from '../messages';
import { mergeConversationLists } from './conversationList';
import { useMessagesStore } from './messagesStore';

const { getState: state } = useMessagesStore;

/** Each reading of the database waits here until the test answers it. */
let readings: ((ids: string[]) => void)[];

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  signInAs('ana');
  readings = [];
  vi.spyOn(messagesService, 'init').mockResolvedValue();
  vi.spyOn(GroupsDB.getInstance(), 'getUserGroups').mockResolvedValue([]);
  vi.spyOn(messagesService, 'getConversations').mockImplementation(
    () =>
      new Promise((resolve) =>
        readings.push((ids) => resolve(ids.map((id) => ({ id }) as StoredConversation))),
      ),
  );
});

afterEach(() => {
  state().olvidarLaInicializacion();
  state().reset();
  vi.restoreAllMocks();
});

const listed = () => state().conversations.map(({ id }) => id);
const begun = (count: number) => vi.waitFor(() => expect(readings).toHaveLength(count));

describe('loading the list', () => {
  it('happens once for who asks at the same moment, and again for who asks later', async () => {
    const first = state().loadConversations();
    expect(state().loadConversations()).toBe(first);
    await begun(1);
    // Something was stored that the running load can't know of.
    const later = state().loadConversations();
    expect(state().loadConversations()).toBe(later);
    readings[0]?.(['old']);
    await first;
    expect(listed()).toEqual(['old']);
    await begun(2);
    readings[1]?.(['old', 'new']);
    await later;
    expect(listed()).toEqual(['old', 'new']);
  });

  it('gives the next account its own list, though that of the last is still under way', async () => {
    const ofAna = state().loadConversations();
    await begun(1);
    signInAs('ben');
    const ofBen = state().loadConversations();
    await begun(2);
    readings[0]?.(['ana_bea']);
    await ofAna;
    expect(state()).toMatchObject({ conversations: [], isLoading: true });
    readings[1]?.(['ben_leo']);
    await ofBen;
    expect(state()).toMatchObject({ conversations: [{ id: 'ben_leo' }], isLoading: false });
  });

  it('reads only what has changed once all is there, until something fails', async () => {
    const wanted = () => vi.mocked(messagesService.getConversations).mock.lastCall?.[1];
    const first = state().loadConversations(['a']);
    await begun(1);
    expect(wanted()).toBeUndefined();
    readings[0]?.(['a', 'b', 'c']);
    await first;

    const second = state().loadConversations(['a']);
    await begun(2);
    expect(wanted()).toEqual(['a']);
    const third = state().loadConversations(['c']);
    expect(state().loadConversations(['b', 'd'])).toBe(third);
    readings[1]?.(['a']);
    await second;
    expect(listed()).toEqual(['b', 'c', 'a']);
    await begun(3);
    expect(wanted()).toEqual(['c', 'b', 'd']);
    // One of them was deleted, another is new.
    readings[2]?.(['b', 'd']);
    await third;
    expect(listed()).toEqual(['a', 'b', 'd']);

    vi.mocked(messagesService.getConversations).mockRejectedValueOnce(new Error('locked'));
    await state().loadConversations(['a']);
    const fifth = state().loadConversations(['b']);
    await begun(4);
    expect(wanted()).toBeUndefined();
    readings[3]?.([]);
    await fifth;
  });

  it('takes names that are told late, also while it reads', async () => {
    const load = state().loadConversations();
    await begun(1);
    const tell = vi.mocked(messagesService.getConversations).mock.lastCall?.[0];
    tell?.([{ id: 'a', username: 'ana', display_name: 'Ana' } as StoredConversation]);
    readings[0]?.(['a', 'b']);
    await load;
    await vi.waitFor(() => {
      expect(state().conversations).toMatchObject([{ id: 'a', display_name: 'Ana' }, { id: 'b' }]);
    });
    expect(readings).toHaveLength(1);

    tell?.(null);
    await vi.waitFor(() => expect(state().isListComplete).toBe(false));
  });

  it('happens with each news of somebody whose name could not be had', async () => {
    const news = vi
      .spyOn(MessagesDatabase.getInstance(), 'getNewestMessages')
      .mockResolvedValue([]);
    const row = (id: string, username: string) => ({ id, user_id: id, username });
    useMessagesStore.setState({ conversations: [row('a', unknownName()), row('b', 'bea')] });
    await state().refreshConversation('b');
    expect([news.mock.calls.length, readings.length]).toEqual([1, 0]);
    const load = state().refreshConversation('a');
    await begun(1);
    readings[0]?.(['a', 'b']);
    await load;
  });

  it('says when it failed', async () => {
    vi.mocked(messagesService.getConversations).mockRejectedValueOnce(new Error('locked'));
    await state().loadConversations();
    expect(state()).toMatchObject({ error: 'Error al cargar conversaciones', isLoading: false });
  });
});

it('starts anew for the next account, though the last start has not ended', async () => {
  let endFirst = () => {};
  const first = new Promise<void>((resolve) => {
    endFirst = resolve;
  });
  vi.mocked(messagesService.init).mockReturnValueOnce(first);
  const ofAna = state().init();
  expect(state().init()).toBe(ofAna);
  state().olvidarLaInicializacion();
  endFirst();
  await ofAna;
  expect(state().isInitialized).toBe(false);
  await state().init();
  expect(state().isInitialized).toBe(true);
  expect(messagesService.init).toHaveBeenCalledTimes(2);
});

it('starts again for who asks after it failed, as with a database that was shut', async () => {
  vi.mocked(messagesService.init).mockRejectedValueOnce(new Error('LOCAL_DB_NOT_OPENED'));
  await state().init();
  expect(state().isInitialized).toBe(false);
  await state().init();
  expect(state().isInitialized).toBe(true);
});

it('lists each conversation once, newest first and those without a time last', () => {
  const entry = (id: string, username: string, last_message_time: number | null) => ({
    id,
    user_id: id,
    username,
    last_message_time,
  });
  const direct = [entry('a', 'person', 5), entry('b', 'person', 7), entry('c', 'person', null)];
  const groups = [entry('a', 'group', 5), entry('d', 'group', 5)];
  const meetings = [entry('e', 'meeting', 5)];
  const list = mergeConversationLists(direct, groups, meetings);
  expect(list.map(({ id, username }) => `${id} ${username}`)).toEqual([
    'b person',
    'a group',
    'd group',
    'e meeting',
    'c person',
  ]);
});
