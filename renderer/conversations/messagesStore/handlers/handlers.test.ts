import i18next from 'i18next';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../../bridge';
import { i18nReady } from '../../../core/language';
import * as notices from '../../../core/notices';
import { type MessagingEvents, messagingSocketService } from '../../../core/sockets';
import { signInAs } from '../../../core/testing';
import { ContactsStore } from '../../../people';
import { GroupsDB, MessagesDatabase } from '../../../store';
import { fileService } from '../../files';
import { forgetConversations } from '../../forgetConversations';
import { readMeetingConversations, replaceMeetingConversations } from '../../meetingChats';
import { messageNotification, messagesService } from '../../messages';
import { synchroniseSoon } from '../../neededFromAbove';
import { syncService } from '../../sync';
import { useMessagesStore } from '../messagesStore';

const { getState: state, setState } = useMessagesStore;
const initial = state();
const database = MessagesDatabase.getInstance();

let listeners: Map<string, (payload: unknown) => unknown>;
let stored: Map<string, MessageRow>;
let letGo: () => void;

beforeEach(async () => {
  await i18nReady;
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  signInAs('ana');
  listeners = new Map();
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    listeners.set(event, listener as (payload: unknown) => unknown);
  });
  vi.spyOn(messagingSocketService, 'off').mockImplementation((event) => {
    listeners.delete(event);
  });
  vi.spyOn(messagingSocketService, 'sendMessageDelivered').mockReturnValue();
  vi.spyOn(messageNotification, 'showMessageNotification').mockResolvedValue();

  stored = new Map();
  vi.spyOn(database, 'updateMessage').mockImplementation(async (id, changes) => {
    const row = stored.get(id);
    if (row) stored.set(id, { ...row, ...changes });
  });
  vi.spyOn(messagesService, 'receiveMessage').mockImplementation(async (message) => {
    const { id, sender_id, group_id } = message;
    const place = group_id ? { group_id, conversation_id: group_id } : {};
    const received = row(id, { sender_id: sender_id ?? '', is_local: 0, ...place });
    stored.set(id, received);
    return received;
  });
  vi.spyOn(messagesService, 'getMessage').mockImplementation(async (id) => stored.get(id) ?? null);
  vi.spyOn(messagesService, 'getMessages').mockImplementation(async () => [...stored.values()]);
  setState({
    loadConversations: vi.fn(async () => {}),
    markConversationAsRead: vi.fn(async () => {}),
    currentConversation: CHAT,
  });
  letGo = state().setupSocketListeners();
});

afterEach(() => {
  letGo();
  setState(initial, true);
  vi.restoreAllMocks();
  localStorage.clear();
});

const CHAT = { id: 'ana_bea', user_id: 'bea', username: 'bea' };

function row(id: string, fields: Partial<MessageRow> = {}): MessageRow {
  const people = { conversation_id: CHAT.id, sender_id: 'ana', receiver_id: 'bea' };
  return { id, ...people, text: id, sent_at: 1000, is_local: 1, delivered: 0, read: 0, ...fields };
}

/** Puts own messages into the database and onto the screen. */
function show(...rows: MessageRow[]): void {
  for (const message of rows) stored.set(message.id, message);
  setState({ messages: rows });
}

const hear = <Name extends keyof MessagingEvents>(event: Name, payload: unknown) =>
  listeners.get(event)?.(payload);
const fromBea = { id: 'm1', sender_id: 'bea', sender_username: 'bea', receiver_id: 'ana' };
const shown = (id: string) => state().messages.find((message) => message.id === id);

it('listens as long as anybody wants it to', () => {
  const second = state().setupSocketListeners();
  const events = listeners.size;
  expect(messagingSocketService.on).toHaveBeenCalledTimes(events);
  second();
  second();
  expect(listeners.size).toBe(events);
  letGo();
  expect(listeners.size).toBe(0);
});

describe('a new message', () => {
  it.each([
    ['in front', true, 1],
    ['behind others', false, 0],
  ])('of the open chat is read when the window is %s', async (_name, hasFocus, readings) => {
    vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
    await hear('new_message', { ...fromBea, text: 'Hola' });
    expect(shown('m1')).toBeDefined();
    expect(state().markConversationAsRead).toHaveBeenCalledTimes(readings);
    expect(state().loadConversations).toHaveBeenCalledOnce();
  });

  it('costs the list and the open chat little where many come at once', async () => {
    vi.spyOn(document, 'hasFocus').mockReturnValue(true);
    for (const id of ['m1', 'm2', 'm3', 'm4']) await hear('new_message', { ...fromBea, id });
    expect(state().messages).toHaveLength(4);
    await vi.waitFor(() => expect(state().loadConversations).toHaveBeenCalledTimes(2), 5000);
    expect(state().markConversationAsRead).toHaveBeenCalledTimes(2);
  });

  it.each([
    [{ type: 'voice' }, '🎵 bea te ha enviado un audio'],
    [{ type: 'image', sender_username: null }, '📷 Usuario te ha enviado una imagen'],
    [{ type: 'location', text: 'Aquí' }, 'Aquí'],
    [{ type: 'sticker' }, 'Archivo'],
  ])('raises a notice in words: %o', async (fields, messageText) => {
    await hear('group_message', { ...fromBea, ...fields, group_id: 'g1', group_name: 'Equipo' });
    expect(messageNotification.showMessageNotification).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        conversationId: 'g1',
        currentConversationId: CHAT.id,
        groupName: 'Equipo',
        messageText,
      }),
    );
    expect(shown('m1')).toBeUndefined();
  });

  it('raises none for what this person wrote elsewhere, or what has no place here', async () => {
    await hear('new_message', { ...fromBea, sender_id: 'ana', receiver_id: 'bea' });
    vi.mocked(messagesService.receiveMessage).mockResolvedValueOnce(null);
    await hear('new_message', fromBea);
    expect(messageNotification.showMessageNotification).not.toHaveBeenCalled();
  });

  it.each([
    [
      { success: true, localPath: '/a/f1' },
      { file_status: 'downloaded', file_local_path: '/a/f1' },
    ],
    [{ success: false, error: 'HTTP 404' }, { file_status: 'failed' }],
  ] as const)('brings its picture along: %o', async (answer, expected) => {
    const download = vi.spyOn(fileService, 'downloadFile').mockResolvedValue(answer);
    const metadata = { filename: 'a.jpg' };
    await hear('new_message', { ...fromBea, type: 'image', file_id: 'f1', metadata });
    expect(download).toHaveBeenCalledExactlyOnceWith('m1', 'f1', 'a.jpg', undefined, undefined);
    expect(shown('m1')).toMatchObject(expected);
  });

  it('leaves a stranger’s picture to a press until the person has written there', async () => {
    const answer = { success: true, localPath: '/a/f1' } as const;
    const download = vi.spyOn(fileService, 'downloadFile').mockResolvedValue(answer);
    const hasWritten = vi.spyOn(database, 'hasWrittenIn').mockResolvedValue(false);
    const contacts = ContactsStore.getState();
    const cases = [
      { areContactsKnown: true, contacts: [], isFetched: false },
      { areContactsKnown: false, contacts: [], isFetched: true },
      { areContactsKnown: true, contacts: [{ userId: 'bea' } as never], isFetched: true },
    ];
    for (const { isFetched, ...known } of cases) {
      ContactsStore.setState(known);
      download.mockClear();
      await hear('new_message', { ...fromBea, type: 'image', file_id: 'f1' });
      expect(download).toHaveBeenCalledTimes(isFetched ? 1 : 0);
    }
    ContactsStore.setState({ contacts: [] });
    hasWritten.mockResolvedValue(true);
    await hear('new_message', { ...fromBea, type: 'image', file_id: 'f1' });
    expect(download).toHaveBeenCalledTimes(2);
    ContactsStore.setState(contacts, true);
  });
});

it('keeps only the newest message of a meeting’s chat, and acknowledges it when it waited', async () => {
  const entry = { id: 'r1', conversationId: 'meeting_r1', unreadCount: 0, lastMessageTime: null };
  replaceMeetingConversations('ana', [entry as never]);
  const ofMeeting = { ...fromBea, meeting_id: 'r1', file_id: 'f1', sent_at: 5 };
  await hear('new_message', ofMeeting);
  expect(messagingSocketService.sendMessageDelivered).not.toHaveBeenCalled();
  await hear('pending_messages', { messages: [{ ...ofMeeting, id: 'm2', text: 'Hola' }] });
  expect(messagingSocketService.sendMessageDelivered).toHaveBeenCalledOnce();
  expect(messagesService.receiveMessage).not.toHaveBeenCalled();
  expect(readMeetingConversations('ana')).toMatchObject([{ lastMessageId: 'm2', unreadCount: 2 }]);
});

it('follows what becomes of the newest message of a meeting’s chat, and asks what is left there', async () => {
  const ask = vi.fn();
  synchroniseSoon.handIn(ask);
  const entry = { id: 'r1', conversationId: 'meeting_r1', lastMessageId: 'm1', lastMessageTime: 5 };
  replaceMeetingConversations('ana', [entry as never]);
  await hear('message_edited', { message_id: 'm1', new_text: 'Adiós' });
  expect(ask).not.toHaveBeenCalled();
  await hear('message_deleted', { message_id: 'older', meeting_id: 'r1' });
  expect(ask).toHaveBeenCalledOnce();
  await hear('message_deleted', { message_id: 'm1' });
  expect(ask).toHaveBeenCalledTimes(2);
  expect(readMeetingConversations('ana')).toMatchObject([
    { lastMessageId: null, lastMessageTime: 5 },
  ]);
});

it('has a meeting fetched that the list lacks, unless a synchronisation could not bring it', async () => {
  const ask = vi.fn();
  synchroniseSoon.handIn(ask);
  const sync = vi.spyOn(syncService, 'getState');
  const lastSyncTime = (time: number) => sync.mockReturnValue({ lastSyncTime: time } as never);
  const ofMeeting = { ...fromBea, meeting_id: 'r2' };
  lastSyncTime(Date.now() - 1000);
  await hear('new_message', ofMeeting);
  await hear('pending_messages', { messages: [ofMeeting] });
  expect(ask).toHaveBeenCalledTimes(2);
  lastSyncTime(Date.now() + 1000);
  await hear('new_message', ofMeeting);
  expect(ask).toHaveBeenCalledTimes(2);

  // Once it was there, it can be missing again: the person was taken out, and invited anew.
  replaceMeetingConversations('ana', [{ id: 'r2', unreadCount: 0 } as never]);
  await hear('new_message', ofMeeting);
  replaceMeetingConversations('ana', []);
  lastSyncTime(Date.now() - 1000);
  await hear('new_message', ofMeeting);
  expect(ask).toHaveBeenCalledTimes(3);
});

it('has fetched later what a full disk did not take, and says so once to each person', async () => {
  const ask = vi.fn();
  synchroniseSoon.handIn(ask);
  const tell = vi.spyOn(notices, 'showErrorNotice').mockReturnValue();
  const notify = vi.spyOn(notices, 'showNotification').mockResolvedValue();
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const isFull = async () => {
    throw new Error('SqliteError: database or disk is full');
  };
  vi.mocked(messagesService.receiveMessage).mockImplementation(isFull);
  vi.spyOn(messagesService, 'handleMessageEdited').mockImplementation(isFull);
  vi.spyOn(messagesService, 'handleMessageDeleted').mockImplementation(isFull);
  await expect(hear('new_message', fromBea)).rejects.toThrow();
  await expect(hear('message_edited', { message_id: 'm1', new_text: 'Hola' })).rejects.toThrow();
  await expect(hear('message_deleted', { message_id: 'm1' })).rejects.toThrow();
  await hear('pending_messages', { messages: [fromBea] });
  expect(ask).toHaveBeenCalledTimes(4);
  expect(messagingSocketService.sendMessageDelivered).not.toHaveBeenCalled();
  expect(tell).toHaveBeenCalledExactlyOnceWith(i18next.t('errors.diskFull'));
  expect(notify).toHaveBeenCalledOnce();

  forgetConversations();
  hasFocus.mockReturnValue(true);
  await expect(hear('new_message', fromBea)).rejects.toThrow();
  expect(tell).toHaveBeenCalledTimes(2);
  expect(notify).toHaveBeenCalledOnce();
});

it('shows the unread message before one that was taken back in its notice', async () => {
  vi.spyOn(messagesService, 'handleMessageDeleted').mockImplementation(async (id) => {
    stored.set(id, { ...(stored.get(id) as MessageRow), deleted_at: 5 });
  });
  vi.mocked(messagesService.getMessages).mockImplementation(async () =>
    [...stored.values()].filter(({ deleted_at }) => !deleted_at),
  );
  const group = { group_id: 'g1', conversation_id: 'g1', sender_username: 'bea' };
  const theirs = { ...group, sender_id: 'bea', is_local: 0 } as const;
  show(
    row('read', { ...theirs, read: 1 }),
    row('before', { ...theirs, message_type: 'image', text: '' }),
    row('secret', { ...theirs, sent_at: 2000 }),
    row('after', { ...theirs, sent_at: 3000 }),
  );
  setState({ conversations: [{ id: 'g1', user_id: 'g1', username: 'Equipo', is_group: true }] });
  await hear('message_deleted', { message_id: 'secret' });
  expect(messageNotification.showMessageNotification).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      ...{ messageId: 'before', insteadOf: 'secret', conversationId: 'g1', groupName: 'Equipo' },
      messageText: '📷 bea te ha enviado una imagen',
    }),
  );
});

it('shows the card of a link whose message a synchronisation had brought before', async () => {
  const received = row('m1', { is_local: 0, link_preview: '{"title":"A"}' });
  show({ ...received, link_preview: '{"domain":"a.org"}' });
  vi.mocked(messagesService.receiveMessage).mockResolvedValue(received);
  await hear('pending_messages', { messages: [fromBea] });
  expect(state().messages).toEqual([received]);
});

it('tells nobody again of what they have read elsewhere', async () => {
  vi.mocked(messagesService.receiveMessage).mockResolvedValue(row('m1', { is_local: 0, read: 1 }));
  await hear('new_message', fromBea);
  expect(messageNotification.showMessageNotification).not.toHaveBeenCalled();
});

describe('waiting messages', () => {
  it('are all stored, whatever becomes of one of them', async () => {
    vi.mocked(messagesService.receiveMessage).mockRejectedValueOnce(new Error('full'));
    const messages = ['m1', 'm2', 'm3'].map((id) => ({ ...fromBea, id }));
    await hear('pending_messages', { messages: [null, ...messages] });
    expect(state().messages.map(({ id }) => id)).toEqual(['m2', 'm3']);
    const acknowledged = vi.mocked(messagingSocketService.sendMessageDelivered).mock.calls;
    expect(acknowledged.map(([receipt]) => receipt.message_id)).toEqual(['m2', 'm3']);
  });

  it('stop when another account signs in', async () => {
    vi.mocked(messagesService.receiveMessage).mockImplementationOnce(async () => {
      signInAs('ben');
      return row('m1');
    });
    await hear('pending_messages', { messages: [fromBea, { ...fromBea, id: 'm2' }] });
    expect(messagesService.receiveMessage).toHaveBeenCalledOnce();
  });
});

it('shows what waited for the line, and what the service knows by another time, in their places', async () => {
  const order = () => state().messages.map(({ id }) => id);
  show(row('m1', { sent_at: 1000 }), row('m2', { sent_at: 2000 }), row('m3', { sent_at: 3000 }));
  vi.spyOn(messagesService, 'retryPendingMessages').mockImplementation(async (onRenewed) =>
    // The first of them was further up than the loaded messages.
    onRenewed([row('m0', { sent_at: 3998 }), row('m1', { sent_at: 3999 })]),
  );
  vi.spyOn(messagesService, 'repeatUnconfirmed').mockResolvedValue();
  await hear('connect', {});
  expect(order()).toEqual(['m2', 'm3', 'm0', 'm1']);
  expect(state().loadConversations).toHaveBeenCalledExactlyOnceWith([CHAT.id]);
  await hear('message_sent', { message_id: 'm1', sent_at: 2500 });
  expect(order()).toEqual(['m2', 'm1', 'm3', 'm0']);
});

describe('the marks of an own message', () => {
  const update = { message_id: 'm1' };
  it.each([
    ['message_status_update', { status: 'delivered' }, { delivered: 1, read: 0 }],
    ['message_status_update', { status: 'read' }, { delivered: 1, read: 1 }],
    ['message_status_update', { status: 'read', conversation_type: 'group' }, {}],
    ['group_message_delivered', {}, { delivered: 1 }],
    ['group_message_delivered', { delivered_to_all: false }, {}],
    ['message_sent', {}, { send_status: 'sent' }],
    ['group_message_sent', { sent_at: 7000 }, { send_status: 'sent', sent_at: 7000 }],
    ['group_message_error', { error: 'blocked' }, { send_status: 'failed' }],
    ['file_expired', {}, { file_status: 'expired' }],
  ] as const)('follow %s %o', async (event, fields, marks) => {
    const before = row('m1');
    show(before);
    await hear(event, { ...update, ...fields });
    expect(stored.get('m1')).toEqual({ ...before, ...marks });
    expect(shown('m1')).toEqual(stored.get('m1'));
  });

  it('leave a file alone that lies on this computer, though the service has it no more', async () => {
    show(row('m1', { file_local_path: '/media/f1', file_status: 'downloaded' }));
    await hear('file_expired', update);
    expect(shown('m1')).toMatchObject({ file_status: 'downloaded' });
  });

  it('are shown also when they could not be stored, and cost nothing when they are known', async () => {
    show(row('m1'));
    vi.mocked(database.updateMessage).mockRejectedValue(new Error('full'));
    for (const _time of [1, 2]) {
      await hear('message_status_update', { ...update, status: 'read' });
    }
    expect(shown('m1')).toMatchObject({ read: 1 });
    expect(database.updateMessage).toHaveBeenCalledOnce();
  });
});

describe('up to when others have read', () => {
  const marks = () => [...stored.values()].map(({ read, read_by }) => [read, read_by]);

  it('marks the messages until then, but none that never went', async () => {
    const waiting = (['pending', 'failed'] as const).map((send_status) =>
      row(send_status, { send_status, sent_at: 1000 }),
    );
    show(row('old', { sent_at: 1000 }), ...waiting, row('new', { sent_at: 1001 }));
    const last_reads = { direct_ana_bea: 1000 };
    await hear('last_read_update', { last_reads, reader_id: 'bea' });
    expect(marks().map(([read]) => read)).toEqual([1, 0, 0, 0]);
    expect(shown('old')).toMatchObject({ read: 1, delivered: 1 });
  });

  it.each([
    ['a chat', { direct_ana_bea: 1000 }],
    ['a group', { group_ana_bea: { ana: 1000 } }],
  ])('takes over what the person has read of %s on another device', async (_name, last_reads) => {
    const markRead = vi.spyOn(database, 'markConversationAsRead').mockResolvedValue();
    vi.spyOn(GroupsDB.getInstance(), 'getGroupMembers').mockResolvedValue([]);
    const theirs = { sender_id: 'bea', is_local: 0 } as const;
    show(row('mine'), row('old', theirs), row('new', { ...theirs, sent_at: 1001 }));
    await hear('last_read_update', { last_reads, reader_id: 'ana' });
    await vi.waitFor(() => {
      expect(state().messages.map(({ read }) => read)).toEqual([0, 1, 0]);
    });
    expect(markRead).toHaveBeenCalledExactlyOnceWith('ana_bea', 1000);
  });

  it('takes over what the person has read of a meeting, unless something newer has come', async () => {
    const chats = ['read', 'newer'].map((id, index) => ({
      ...{ id, conversationId: `meeting_${id}`, unreadCount: 3 },
      lastMessageTime: 1000 + index,
    }));
    replaceMeetingConversations('ana', chats as never);
    const last_reads = { meeting_read: 1000, meeting_newer: 1000 };
    await hear('last_read_update', { last_reads, reader_id: 'bea' });
    await hear('last_read_update', { last_reads, reader_id: 'ana' });
    expect(readMeetingConversations('ana').map(({ unreadCount }) => unreadCount)).toEqual([0, 3]);
    expect(state().loadConversations).toHaveBeenCalledOnce();
  });

  it('marks a group’s message once all its members have, of many readers for all together', async () => {
    const members = ['ana', 'bea', 'leo', 'zoe'].map((user_id) => ({ user_id }) as never);
    vi.spyOn(GroupsDB.getInstance(), 'getGroupMembers').mockResolvedValue(members);
    show(row('m1'));
    const read = (times: object) => hear('last_read_sync', { last_reads: { group_g1: times } });
    read({ ana: 9999, bea: 1000, zoe: 999 });
    await vi.waitFor(() => expect(marks()).toEqual([[0, '["bea"]']]));
    read({ bea: 1000, leo: 2000, zoe: 999 });
    read({ zoe: 1000 });
    await vi.waitFor(() => expect(marks()).toEqual([[1, '["bea","leo","zoe"]']]), 5000);
    expect(database.updateMessage).toHaveBeenCalledTimes(2);
  });

  it('marks nothing in a group of nobody else, and nothing that makes no sense', async () => {
    vi.spyOn(GroupsDB.getInstance(), 'getGroupMembers').mockResolvedValue([]);
    show(row('m1'));
    await hear('last_read_sync', { last_reads: { group_g1: {}, direct_a_b: 'x', group_g2: 7 } });
    for (const last_reads of [null, {}]) await hear('last_read_sync', { last_reads });
    expect(state().loadConversations).not.toHaveBeenCalled();
    expect(marks()).toEqual([[0, undefined]]);
  });
});

it('takes the same of a corrected message onto the screen as into the database', async () => {
  show(row('m1', { sender_id: 'bea', is_local: 0 }));
  const link_preview = { url: 'https://a.org', title: { html: '<b>' }, domain: 'a.org' };
  await hear('message_edited', { message_id: 'm1', new_text: 'Hola', edited_at: 5, link_preview });
  expect(shown('m1')).toMatchObject({
    text: 'Hola',
    edited_at: 5,
    link_preview: '{"url":"https://a.org","domain":"a.org"}',
  });
  expect(stored.get('m1')).toEqual(shown('m1'));
  await hear('message_edited', { message_id: 'm1', new_text: 'Hola', link_preview: null });
  expect(shown('m1')?.link_preview).toBeNull();
});

it('shows somebody’s new name in their chat only', async () => {
  const updateUserProfile = vi.spyOn(database, 'updateUserProfile').mockResolvedValue();
  const group = { id: 'bea', user_id: 'bea', username: 'Equipo', is_group: true };
  setState({ conversations: [{ ...CHAT, avatar_url: '/old.png' }, group] });
  await hear('user_profile_updated', { user_id: 'bea', username: 'bea2', display_name: 'Bea' });
  expect(state().conversations).toEqual([
    { ...CHAT, username: 'bea2', display_name: 'Bea', avatar_url: '/old.png' },
    group,
  ]);
  expect(updateUserProfile).toHaveBeenCalledOnce();
  await hear('user_profile_updated', {
    user_id: 'bea',
    username: 'bea2',
    profile_picture_url: null,
  });
  expect(state().conversations[0]?.avatar_url).toBeNull();
});
