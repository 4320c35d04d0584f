// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../bridge';
import { messageRow } from '../../main/store/testing';
import { syncKeyNames, syncService } from '../../renderer/conversations';
import {
  applyMeetingChatMessage,
  correctMeetingMessage,
  meetingChatListRows,
} from '../../renderer/conversations/meetingChats';
import { fakeService, signInAs } from '../../renderer/core/testing';
import { GroupsDB, MessagesDatabase } from '../../renderer/store';
import { openStore, type TestStore } from '../store/openStore';

const messages = MessagesDatabase.getInstance();
const groups = GroupsDB.getInstance();
let store: TestStore;
let service: ReturnType<typeof fakeService>;

beforeEach(async () => {
  store = openStore();
  service = fakeService();
  service.replies['GET /contacts'] = { body: { data: [] } };
  await signIn('ana');
});

afterEach(() => {
  syncService.olvidarLaSesion();
  store.close();
  localStorage.clear();
});

async function signIn(id: string): Promise<void> {
  syncService.olvidarLaSesion();
  signInAs(id);
  await store.signIn(id);
  await syncService.init(id);
}

/** The service's answer; changes are those since a token that is already here. */
async function sync(
  kind: 'everything' | 'changes',
  answer: object,
  meanwhile = () => {},
): Promise<boolean> {
  localStorage.removeItem(syncKeyNames('ana').testigo);
  if (kind === 'changes') localStorage.setItem(syncKeyNames('ana').testigo, 't0');
  await syncService.init('ana');
  const full_sync = kind === 'everything';
  service.replies['POST /sync'] = () => {
    meanwhile();
    return { body: { full_sync, sync_token: 't1', ...answer } };
  };
  return syncService.sync();
}

const bea = { id: 'ana_bea', user_id: 'bea', username: 'bea', unread_count: 0 };
const message = (id: string, fields: object = {}) => ({
  id,
  conversation_id: 'ana_bea',
  sender_id: 'bea',
  sender_username: 'bea',
  text: 'See you tomorrow at eight',
  sent_at: 100,
  message_type: 'text',
  ...fields,
});
const mine = { sender_id: 'ana', text: 'Hola' };
const row = (id: string) => messages.getMessage(id) as Promise<MessageRow>;

describe('everything', () => {
  it('fills an empty database', async () => {
    const isStored = await sync('everything', {
      conversations: [{ ...bea, last_message_preview: 'Hola', unread_count: 1 }],
      groups: [
        {
          ...{ id: 'g1', name: 'Equipo', created_by: 'bea', created_at: 1, updated_at: 2 },
          settings: { show_member_left: true },
          members: [{ group_id: 'g1', user_id: 'ana', username: 'ana', joined_at: 1 }],
        },
      ],
      messages: [
        message('a', { sent_at: 1 }),
        message('b', { sent_at: 2, metadata: { size: 1 }, reply_to_id: 'a' }),
        message('c', { ...mine, sent_at: 3, delivered_at: 4 }),
        message('d', { conversation_id: null, group_id: 'g1' }),
      ],
    });
    expect(isStored).toBe(true);
    expect(syncService.getState().newTexts).toEqual([]);
    expect(await messages.getConversation('ana_bea')).toMatchObject({
      username: 'bea',
      last_message: 'Hola',
      unread_count: 1,
    });
    expect(await messages.getMessages('ana_bea')).toMatchObject([
      { id: 'a', detected_language: 'en', is_local: 0, read: 1 },
      { id: 'b', receiver_id: 'ana', metadata: '{"size":1}', replied_to_message_id: 'a', read: 0 },
      { id: 'c', receiver_id: 'bea', is_local: 1, delivered: 1, read: 0 },
    ]);
    expect(await messages.getMessages('g1')).toMatchObject([
      { id: 'd', receiver_id: 'g1', conversation_type: 'group' },
    ]);
    expect(await groups.isMember('g1', 'ana')).toBe(true);
    expect(await groups.getGroup('g1')).toMatchObject({
      show_member_left: 1,
      show_member_added: 0,
    });
  });

  it('brings a card for each link, which can be opened only there', async () => {
    await messages.insertMessage(messageRow('a', { text: 'Mira https://a.org' }));
    await sync('everything', {
      messages: [
        message('a', { text: 'Mira https://b.org' }),
        message('b', { text: 'Hola (https://www.b.org/x)' }),
        message('c'),
      ],
    });
    const cards = await Promise.all(
      ['a', 'b', 'c'].map(async (id) => (await row(id)).link_preview),
    );
    expect(cards.map((card) => card && JSON.parse(card))).toEqual([
      { url: 'https://b.org', domain: 'b.org' },
      { url: 'https://www.b.org/x', domain: 'b.org' },
      null,
    ]);
  });

  it('changes of what is stored only what the service knows better', async () => {
    const own = { is_local: 1, sender_id: 'ana' } as const;
    const translated = { translated_text: 'Hola', translated_to: 'es' };
    await messages.insertMessage(messageRow('a', { ...own, text: 'Hola', read: 1 }));
    await messages.insertMessage(messageRow('b', { text: 'Hello', ...translated }));
    await messages.insertMessage(messageRow('c', { text: 'Borrado' }));
    await messages.insertMessage(messageRow('d', { text: 'Helo', ...translated }));
    await sync('everything', {
      messages: [
        message('a', { ...mine, delivered_at: 1 }),
        message('b', { text: 'Hello' }),
        message('c', { is_deleted: true, deleted_for_everyone: true }),
        message('d', { text: 'Good night' }),
      ],
    });
    expect(await row('a')).toMatchObject({ delivered: 1, read: 0 });
    expect(await row('b')).toMatchObject({ text: 'Hello', ...translated });
    expect(await row('c')).toBeNull();
    expect(await row('d')).toMatchObject({ text: 'Good night', translated_text: null });
  });

  it('never counts as new what was read long ago, also for who looks meanwhile', async () => {
    const group = { id: 'g1', name: 'Equipo', created_by: 'bea', created_at: 1, unread_count: 1 };
    const most: number[] = [];
    store.afterAnswer = async (channel) => {
      if (channel === 'db-insert-message') most.push(await messages.countUnreadMessages('g1'));
    };
    const old = Array.from({ length: 5 }, (_empty, index) =>
      message(`m${index}`, { conversation_id: 'g1', group_id: 'g1', sent_at: 10 - index }),
    );
    await sync('everything', { groups: [group], messages: old });
    expect(Math.max(...most)).toBe(1);
    expect(await row('m0')).toMatchObject({ read: 0 });
  });

  it('leaves what comes while they are being stored unread', async () => {
    const now = Date.now();
    let hasCome = false;
    store.afterAnswer = async (channel) => {
      if (channel !== 'db-insert-message' || hasCome) return;
      hasCome = true;
      await messages.insertMessage(messageRow('live', { read: 0, sent_at: now + 1 }));
    };
    const answer = { server_time: now, conversations: [{ ...bea, unread_count: 1 }] };
    await sync('everything', {
      ...answer,
      messages: [message('a'), message('b')],
    });
    expect(await Promise.all(['a', 'b', 'live'].map(async (id) => (await row(id)).read))).toEqual([
      1, 0, 0,
    ]);
    expect(await messages.getConversation('ana_bea')).toMatchObject({ unread_count: 2 });
  });

  it('counts nothing as unread again that was read or cleared while they were on their way', async () => {
    const others = ['leo', 'zoe', 'ben'].map((name) => ({ id: `ana_${name}`, user_id: name }));
    const conversations = [bea, ...others].map((one) => ({ ...one, unread_count: 3 }));
    const answer = {
      conversations,
      // There are more in each than the service sends.
      messages: conversations.flatMap(({ id }) =>
        [1, 2].map((sent_at) => message(`${id} ${sent_at}`, { conversation_id: id, sent_at })),
      ),
    };
    await sync('everything', answer);
    await messages.markConversationAsRead('ana_bea');
    await messages.clearConversation('ana_leo');
    await messages.markMessageAsDeleted('ana_zoe 2');
    await sync('everything', answer);
    const counts = (await messages.getConversations()).map(({ id, unread_count }) => [
      id,
      unread_count,
    ]);
    expect(Object.fromEntries(counts)).toEqual({ ana_bea: 0, ana_leo: 0, ana_zoe: 2, ana_ben: 3 });
  });

  it('sets the marks of more messages than one statement takes', async () => {
    const ids = Array.from({ length: 401 }, (_empty, index) => `m${index}`);
    for (const id of ids) {
      await messages.insertMessage(messageRow(id, { is_local: 1, sender_id: 'ana', read: 0 }));
    }
    await sync('everything', { messages: ids.map((id) => message(id, { ...mine, read_at: 1 })) });
    const unread = store.database.all('SELECT id FROM messages WHERE read = 0', []);
    expect(unread).toEqual([]);
  });
});

describe('a record with gaps', () => {
  /** As the service writes a column that may be empty. */
  const column = (text?: string) => ({ String: text ?? '', Valid: text !== undefined });
  const team = { id: 'g1', created_by: 'bea', created_at: 1 };

  it('is stored for what it tells, and keeps no message away', async () => {
    const before = Date.now();
    const isStored = await sync('everything', {
      conversations: [
        { ...bea, display_name: column('Bea'), avatar_url: column(), unread_count: null },
        { id: 'ana_leo', user_id: 'leo', last_message_preview: column(), unread_count: column() },
      ],
      groups: [
        {
          ...{ ...team, description: column('Los lunes'), avatar_url: column('/api/files/1') },
          members: [
            { group_id: 'g1', user_id: 'ana', username: column('ana'), joined_at: 5 },
            { group_id: 'g1', user_id: 'bea', joined_at: 'soon' },
            { group_id: 'g1', username: 'leo' },
          ],
        },
        { id: 'g2', name: 'Otro', created_at: 'soon' },
      ],
      messages: [
        message('a', { group_id: column() }),
        message('b', { conversation_id: column(), group_id: column('g1') }),
      ],
    });
    expect(isStored).toBe(true);
    expect(await row('a')).toMatchObject({ conversation_type: 'direct' });
    expect(await row('b')).toMatchObject({ conversation_id: 'g1', conversation_type: 'group' });
    expect(await messages.getConversation('ana_bea')).toMatchObject({
      ...{ username: 'bea', display_name: 'Bea', avatar_url: null },
    });
    expect(await messages.getConversation('ana_leo')).toMatchObject({ username: '' });
    expect(await groups.getGroup('g1')).toMatchObject({
      ...{ name: '', description: 'Los lunes', created_at: 1, show_member_left: 0 },
      avatar_url: expect.stringMatching(/\/api\/files\/1$/),
    });
    expect(await groups.getGroupMembers('g1')).toMatchObject([
      { user_id: 'bea', username: '', role: 'member', joined_at: expect.any(Number) },
      { user_id: 'ana', username: 'ana', joined_at: 5 },
    ]);
    const { created_at, updated_at } = (await groups.getGroup('g2')) ?? {};
    expect(created_at).toBeGreaterThanOrEqual(before);
    expect(updated_at).toBe(created_at);
  });

  it('of changes replaces nothing that it does not know', async () => {
    const [ana, leo] = ['ana', 'leo'].map((user_id) => ({
      ...{ group_id: 'g1', user_id, username: user_id, role: 'admin' as const, joined_at: 1 },
    }));
    await groups.insertGroup({ ...team, name: 'Equipo', description: 'Los lunes', updated_at: 2 });
    await groups.addGroupMembers([ana, leo].filter((member) => member !== undefined));
    await sync('everything', { conversations: [{ ...bea, display_name: 'Bea' }] });
    const isStored = await sync('changes', {
      conversations: { updated: [{ id: 'ana_bea', username: null, avatar_url: column() }] },
      groups: { updated: [{ id: 'g1', name: column(), avatar_url: column() }] },
      group_members: { added: [{ group_id: 'g1', user_id: 'leo', username: null, role: '?' }] },
    });
    expect(isStored).toBe(true);
    const kept = { username: 'bea', display_name: 'Bea' };
    expect(await messages.getConversation('ana_bea')).toMatchObject(kept);
    expect(await groups.getGroup('g1')).toMatchObject({ name: 'Equipo', description: 'Los lunes' });
    expect(await groups.getGroupMembers('g1')).toMatchObject([ana, leo]);
  });

  it('is asked for again when it is a group without an id', async () => {
    expect(await sync('everything', { groups: [{ ...team, id: null }] })).toBe(false);
    expect(syncService.needsFullSync()).toBe(true);
  });
});

describe('changes', () => {
  it('reach messages that came before the connection was lost', async () => {
    const own = { is_local: 1, sender_id: 'ana' } as const;
    await messages.insertMessage(messageRow('a', { ...own, text: 'Hola', delivered: 0, read: 0 }));
    await messages.insertMessage(messageRow('b', { text: 'Coregido', read: 1 }));
    await messages.insertMessage(messageRow('c', { text: 'Hola' }));
    await messages.markMessageAsDeleted('c');
    await sync('changes', {
      messages: {
        new: [
          message('a', { ...mine, delivered_at: 1, read_at: 2 }),
          message('b', { text: 'Corregido' }),
          message('c', { text: 'Hola otra vez' }),
        ],
      },
    });
    expect(await row('a')).toMatchObject({ delivered: 1, read: 1 });
    expect(await row('b')).toMatchObject({ text: 'Corregido', read: 1 });
    expect(await row('c')).toMatchObject({ text: 'Hola', deleted_at: expect.any(Number) });
  });

  it('bring the time under which the service keeps what was sent without a line', async () => {
    const own = { is_local: 1, sender_id: 'ana', text: 'Hola', sent_at: 9000 } as const;
    await messages.insertMessage(messageRow('a', own));
    await sync('changes', { messages: { new: [message('a', { ...mine, sent_at: 7000 })] } });
    expect(await row('a')).toMatchObject({ sent_at: 7000 });
    await sync('changes', { messages: { new: [message('a', { ...mine, sent_at: 'soon' })] } });
    expect(await row('a')).toMatchObject({ sent_at: 7000 });
  });

  it('are older than a correction that came meanwhile', async () => {
    for (const id of ['a', 'b']) {
      await messages.insertMessage(messageRow(id, { text: 'Hola', read: 0 }));
      await messages.updateMessage(id, { text: 'Hola a todos', edited_at: 2000 });
    }
    const old = { text: 'Hola', read_at: 1 };
    await sync('changes', {
      server_time: 1999,
      messages: { new: [message('a', old)], updated: [{ id: 'b', ...old }] },
    });
    for (const id of ['a', 'b']) {
      expect(await row(id)).toMatchObject({ text: 'Hola a todos', read: 1 });
    }
  });

  it('leave what was read and written while they were on their way', async () => {
    await messages.insertMessage(messageRow('a', { read: 0 }));
    await messages.insertMessage(messageRow('b', { read: 0 }));
    await messages.markConversationAsRead('ana_bea');
    const now = Date.now();
    const meeting = { id: 'm1', title: 'Equipo', state: 'live' };
    const told = { last_message_preview: 'Hola', last_message_time: now - 100, unread_count: 1 };
    await sync('changes', { meetings: { updated: [{ ...meeting, ...told }] } });
    const late = { meetingId: 'm1', id: 'x', preview: 'Adiós', senderId: 'bea' };
    const write = (id: string) =>
      applyMeetingChatMessage('ana', { ...late, id, sentAt: now, isMine: false });
    const answer = {
      conversations: { updated: [{ ...bea, unread_count: 2 }] },
      messages: { new: [message('b')] },
      meetings: { updated: [{ ...meeting, ...told, title: 'Equipo rojo' }] },
    };
    await sync('changes', answer, () => write('x'));
    expect(await messages.getConversation('ana_bea')).toMatchObject({ unread_count: 0 });
    expect(await meetingChatListRows('ana')).toMatchObject([
      { username: 'Equipo rojo', last_message: 'Adiós', unread_count: 2 },
    ]);

    // The next answer no longer knows that message: somebody has taken it back.
    vi.setSystemTime(Date.now() + 1);
    await sync('changes', answer);
    vi.useRealTimers();
    expect(await meetingChatListRows('ana')).toMatchObject([
      { last_message: 'Hola', unread_count: 1 },
    ]);

    // This computer may have heard of that, too.
    await sync('changes', answer, () => {
      write('y');
      correctMeetingMessage('ana', 'y', null);
    });
    expect(await meetingChatListRows('ana')).toMatchObject([
      { last_message: 'Hola', unread_count: 1 },
    ]);
  });

  it('mark, correct and delete, also what has not come yet', async () => {
    await messages.insertMessage(messageRow('a', { text: 'Hola', read: 1 }));
    await sync('changes', {
      conversations: { updated: [{ ...bea, unread_count: 3 }, { id: 'ana_leo' }] },
      messages: {
        new: [message('b')],
        updated: [{ id: 'a', text: 'Adiós', read_at: null }],
        deleted: ['c'],
      },
    });
    expect(await row('a')).toMatchObject({ text: 'Adiós', read: 1 });
    expect(syncService.getState()).toMatchObject({ newTexts: ['b', 'a'], deletedMessages: ['c'] });
    expect(syncService.getState().changedConversations).toContain('ana_bea');
    expect(await messages.getConversations()).toMatchObject([{ id: 'ana_bea', unread_count: 1 }]);
    await messages.insertMessage(messageRow('c'));
    expect((await messages.getMessages('ana_bea')).map(({ id }) => id)).not.toContain('c');
  });

  it('leave a group to be fetched anew into which the person was put again', async () => {
    const group = { id: 'g1', name: 'Equipo', created_by: 'bea', created_at: 1, updated_at: 2 };
    const member = (user_id: string) => ({
      group_id: 'g1',
      user_id,
      username: user_id,
      joined_at: 1,
    });
    await groups.insertGroup(group);
    // Leo has left since the person did.
    await groups.addGroupMembers(['bea', 'leo'].map(member));
    await sync('changes', { group_members: { added: ['zoe', 'ana'].map(member) } });
    expect(await groups.getGroup('g1')).toMatchObject({ name: 'Equipo' });
    expect(await groups.getGroupMembers('g1')).toEqual([]);

    await groups.addGroupMembers(['bea', 'ana'].map(member));
    await sync('changes', { group_members: { added: ['zoe', 'ana'].map(member) } });
    expect(await groups.getGroupMemberCount('g1')).toBe(3);
  });

  it('of a group that is not here yet hold nothing up', async () => {
    const member = { group_id: 'g9', user_id: 'ana', username: 'ana', joined_at: 1 };
    const isStored = await sync('changes', {
      groups: { updated: [{ id: 'g9', name: 'Nuevo' }] },
      group_members: { added: [member] },
      messages: { new: [message('a')] },
    });
    expect(isStored).toBe(true);
    expect(await row('a')).toMatchObject({ id: 'a' });
    expect(await groups.getGroup('g9')).toBeNull();
  });

  it.each<[string, object]>([
    ['deletions', { deleted: ['shared', 'other'] }],
    ['corrections', { updated: ['shared', 'other'].map((id) => ({ id, text: 'De Ana' })) }],
  ])('that are %s stop at the next account’s messages', async (_name, changed) => {
    for (const account of ['bea', 'ana']) {
      await signIn(account);
      for (const id of ['shared', 'other']) await messages.insertMessage(messageRow(id));
    }
    let isFirst = true;
    store.afterAnswer = async (channel) => {
      if (!isFirst || !['db-run', 'db-update-message'].includes(channel)) return;
      isFirst = false;
      await signIn('bea');
    };
    expect(await sync('changes', { messages: changed })).toBe(false);
    expect(isFirst).toBe(false);
    for (const id of ['shared', 'other']) {
      expect(await row(id)).toMatchObject({ text: messageRow(id).text, deleted_at: null });
    }
  });
});

it.each([
  ['markup', { text: '<img src=x onerror=alert(1)>' }],
  ['other types', { text: { a: 1 }, file_id: [], metadata: '{broken', message_type: {} }],
  ['no time', { sent_at: 'never' }],
  ['huge text', { text: 'a'.repeat(500_000) }],
])('a record with %s does not keep the others away', async (_name, fields) => {
  const noId = { $ne: 1 };
  const isStored = await sync('changes', {
    messages: {
      new: [null, message('x', fields), { ...message('y'), id: noId }, message('a')],
      updated: [{ id: noId, read_at: 1 }],
      deleted: [noId],
    },
  });
  expect(isStored).toBe(true);
  expect(await row('x')).toMatchObject({ conversation_id: 'ana_bea', metadata: null });
  expect(await row('a')).toMatchObject({ id: 'a' });
});
