import type { Socket } from 'socket.io-client';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { GroupMemberRow, MessageRow } from '../../bridge';
import {
  next,
  startTestService,
  type TestService,
  type TestUser,
  textMessage,
} from '../../service/testing';
import { openServicePage } from '../servicePage';
import type { TestStore } from '../store/openStore';

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 20_000 };

let service: TestService;
let page: ReturnType<typeof openServicePage>;
let store: TestStore;
let conversations: typeof import('../../renderer/conversations');
let messaging: typeof import('../../renderer/core/sockets')['messagingSocketService'];
let letGo: () => void;
let ana: TestUser;
let bea: TestUser;
let chatId: string;
/** Bea's window, as the service sees it. */
let beas: Socket;

/** Ana uses this page, and has what others write translated into Spanish. */
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana', { preferred_language: 'es' });
  bea = await service.signUp('beatriz', { preferred_language: 'en' });
  await service.request('POST', '/api/contacts', { token: ana.token, body: { userId: bea.id } });
  page = openServicePage(service);
  store = await page.signIn(ana);
  const { setAutoTranslate } = await import('../../renderer/core/storage');
  setAutoTranslate(true);
  conversations = await import('../../renderer/conversations');
  const { directConversationId } = await import('../../renderer/store');
  messaging = (await import('../../renderer/core/sockets')).messagingSocketService;
  conversations.setPreferredLanguageGetter(() => 'es');
  chatId = directConversationId(ana.id, bea.id);
  letGo = state().setupSocketListeners();
  await state().init();
});

afterAll(async () => {
  letGo?.();
  messaging?.disconnect();
  store?.close();
  await page?.close();
  await service?.close();
});

beforeEach(async () => {
  beas = await connect(bea);
});

afterEach(() => {
  beas.disconnect();
  state().setCurrentConversation(null);
});

const state = () => conversations.useMessagesStore.getState();

async function connect(user: TestUser): Promise<Socket> {
  const socket = service.connect('/messaging', user.token);
  await next(socket, 'last_read_sync');
  return socket;
}

/** Shows the chat with Bea, as its screen does. */
async function openChat(id = chatId): Promise<void> {
  state().setCurrentConversation({ id, user_id: bea.id, username: 'beatriz' });
  await state().loadMessages(id);
  await state().markConversationAsRead(id);
}

const shown = () => state().messages;
const listed = (id = chatId) => state().conversations.find((entry) => entry.id === id);
const stored = (id: string) => store.database.getMessage(id);
const until = (check: () => unknown) => vi.waitFor(check, PATIENCE);

/** What the person and the next start see of a message. */
async function untilBoth(id: string, marks: Partial<MessageRow>): Promise<void> {
  await until(() => {
    expect(shown().find((message) => message.id === id)).toMatchObject(marks);
    expect(stored(id)).toMatchObject(marks);
  });
}

it('carries a text there and its marks back', async () => {
  await openChat();
  const arrived = next(beas, 'new_message');
  const row = await state().sendMessage(bea.id, 'Hola');
  expect(row).toMatchObject({ conversation_id: chatId, send_status: 'pending' });
  expect(shown()).toEqual([row]);
  const record = await arrived;
  expect(record).toMatchObject({ id: row?.id, text: 'Hola', sender_id: ana.id });
  await untilBoth(record.id, { send_status: 'sent', delivered: 0, read: 0 });
  await until(() => expect(listed()).toMatchObject({ last_message_send_status: 'sent' }));
  beas.emit('message_delivered', { message_id: record.id });
  await untilBoth(record.id, { delivered: 1, read: 0 });
  beas.emit('message_read', { message_id: record.id });
  await untilBoth(record.id, { send_status: 'sent', delivered: 1, read: 1 });
  await until(() =>
    expect(listed()).toMatchObject({
      username: 'beatriz',
      last_message: 'Hola',
      last_message_read: 1,
      unread_count: 0,
    }),
  );
});

it('brings a text in the reader’s language, and tells when they have it and read it', async () => {
  const message = textMessage({ receiver_id: ana.id }, 'How are you?');
  const updates: string[] = [];
  beas.on('message_status_update', ({ status }) => updates.push(status));
  beas.emit('send_message', message);
  await until(() => expect(listed()).toMatchObject({ unread_count: 1 }));
  const row = { text: 'How are you?', detected_language: 'en', is_local: 0, read: 0 };
  expect(stored(message.id)).toMatchObject(row);
  const translation = { translated_text: '¿Cómo estás?', translated_to: 'es' };
  await until(() => expect(stored(message.id)).toMatchObject(translation));
  await until(() => expect(updates).toEqual(['delivered']));
  await openChat();
  await until(() => expect(updates).toEqual(['delivered', 'read']));
  expect(listed()).toMatchObject({ unread_count: 0 });

  // One that another device took has no translation yet.
  store.database.updateMessage(message.id, { translated_text: null });
  await openChat();
  await state().translateNews(['nowhere', message.id]);
  await untilBoth(message.id, translation);

  // Nor has one for which the translator had no answer.
  store.database.updateMessage(message.id, { translated_text: null });
  await openChat();
  await untilBoth(message.id, translation);
});

it('asks the database little for a message in the open chat', async () => {
  await openChat();
  const focus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const asked: string[] = [];
  store.afterAnswer = async (channel) => void asked.push(channel);
  beas.emit('send_message', textMessage({ receiver_id: ana.id }, 'Ok'));
  await until(() => expect(listed()).toMatchObject({ last_message: 'Ok', last_message_read: 1 }));
  store.afterAnswer = async () => {};
  focus.mockRestore();
  expect(asked.length).toBeLessThan(10);
  expect(asked).not.toContain('db-get-conversations');
});

describe('after a time without a connection', () => {
  it('both have what was written meanwhile, once and in order', async () => {
    await openChat();
    const before = shown().map(({ id }) => id);
    messaging.disconnect();
    const toAna = ['One', 'Two', 'Three'].map((text) => textMessage({ receiver_id: ana.id }, text));
    for (const message of toAna) {
      const sent = next(beas, 'message_sent');
      beas.emit('send_message', message);
      await sent;
    }
    const received: string[] = [];
    beas.on('new_message', ({ text }) => received.push(text));
    const own = await state().sendMessage(bea.id, 'Sin red');
    expect(own).toMatchObject({ send_status: 'pending' });
    const regretted = await state().sendMessage(bea.id, 'Mejor no');
    await state().deleteMessageForMe(regretted?.id ?? '');
    // It waits for hours, and has not failed.
    const { id = '', sent_at = 0 } = own ?? {};
    store.database.updateMessage(id, { sent_at: sent_at - 6 * 3_600_000 });
    await state().marcarColgadosComoFallidos();
    expect(stored(id)).toMatchObject({ send_status: 'pending' });

    // At the time of its writing nobody would see it come.
    await messaging.connect();
    const ids = [...toAna.map(({ id }) => id), own?.id];
    await until(() => expect(shown().map(({ id }) => id)).toEqual([...before, ...ids]));
    await untilBoth(own?.id ?? '', { send_status: 'sent' });
    const marker = next(beas, 'new_message');
    await state().sendMessage(bea.id, 'Ya estoy');
    await marker;
    expect(received).toEqual(['Sin red', 'Ya estoy']);

    // The service delivers only what nobody has acknowledged.
    const pending = next(service.connect('/messaging', ana.token), 'pending_messages');
    expect((await pending).messages).toEqual([]);
  });
});

it('knows what happens on another device, and to what was written there', async () => {
  await openChat();
  const second = await connect(await service.signInAgain(ana));
  const message = textMessage({ receiver_id: bea.id }, 'Desde el móvil');
  const read = new Promise((resolve) => messaging.on('last_read_update', resolve));
  store.afterAnswer = async (channel) => {
    if (channel === 'db-get-message') await read;
  };
  const arrived = next(beas, 'new_message');
  second.emit('send_message', message);
  await arrived;
  beas.emit('message_read', { message_id: message.id });
  await untilBoth(message.id, { delivered: 1, read: 1 });
  store.afterAnswer = async () => {};

  state().setCurrentConversation(null);
  const answer = textMessage({ receiver_id: ana.id }, 'Thanks');
  beas.emit('send_message', answer);
  await until(() => expect(listed()).toMatchObject({ unread_count: 1 }));
  second.emit('message_read', { message_id: answer.id });
  await until(() => expect(listed()).toMatchObject({ unread_count: 0 }));
  expect(stored(answer.id)).toMatchObject({ read: 1 });
  second.disconnect();
});

it('follows corrections and deletions, also one that comes before its message', async () => {
  await openChat();
  const [corrected, early] = ['Helo', 'Oops'].map((text) =>
    textMessage({ receiver_id: ana.id }, text),
  );
  if (!corrected || !early) throw new Error('There are two');
  const url = 'https://example.org';
  const card = { text: `Helo ${url}`, link_preview: { url, title: 'Example' } };
  beas.emit('send_message', { ...corrected, ...card });
  await until(() => expect(shown().at(-1)?.id).toBe(corrected.id));
  expect(stored(corrected.id)?.link_preview).toContain('Example');
  const body = { content: 'Hello' };
  await service.request('PATCH', `/api/messages/${corrected.id}`, { token: bea.token, body });
  await untilBoth(corrected.id, { text: 'Hello', link_preview: null });
  beas.emit('delete_message', { message_id: corrected.id });
  await until(() => expect(shown().map(({ id }) => id)).not.toContain(corrected.id));
  expect(stored(corrected.id)?.deleted_at).toBeGreaterThan(0);

  await conversations.messagesService.handleMessageDeleted(early.id);
  const delivered = next(beas, 'message_status_update');
  beas.emit('send_message', early);
  await delivered;
  expect(stored(early.id)).toMatchObject({ text: '', deleted_at: expect.any(Number) });
  expect(shown().map(({ id }) => id)).not.toContain(early.id);
});

it('corrects and takes back one’s own messages', async () => {
  await openChat();
  const row = await state().sendMessage(bea.id, 'Ola');
  const id = row?.id ?? '';
  await untilBoth(id, { send_status: 'sent' });
  const edited = next(beas, 'message_edited');
  expect(await state().editMessage(id, 'Hola')).toBe(true);
  expect(await edited).toMatchObject({ message_id: id, new_text: 'Hola' });
  await untilBoth(id, { text: 'Hola' });
  const deleted = next(beas, 'message_deleted');
  expect(await state().deleteMessageForEveryone(id)).toEqual({ success: true });
  expect(await deleted).toEqual({ message_id: id });
  expect(shown().map((message) => message.id)).not.toContain(id);
});

it('shares a group’s messages, and counts who has read them', async () => {
  const carl = await service.signUp('carlos');
  const created = await service.request('POST', '/api/groups', {
    token: ana.token,
    body: { name: 'Equipo', member_ids: [bea.id, carl.id] },
  });
  const { group, members } = created.body;
  const { GroupsDB } = await import('../../renderer/store');
  await GroupsDB.getInstance().insertGroup(group);
  for (const member of members) await GroupsDB.getInstance().addGroupMember(member);
  await openChat(group.id);

  const carls = await connect(carl);
  const arrived = Promise.all([next(beas, 'group_message'), next(carls, 'group_message')]);
  const row = await state().sendGroupMessage(group.id, 'Hola a todos');
  const id = row?.id ?? '';
  expect(await arrived).toMatchObject([{ id }, { id }]);
  for (const socket of [beas, carls]) socket.emit('message_delivered', { message_id: id });
  await untilBoth(id, { delivered: 1, read: 0 });
  beas.emit('message_read', { message_id: id });
  await untilBoth(id, { read_by: JSON.stringify([bea.id]), read: 0 });
  carls.emit('message_read', { message_id: id });
  await untilBoth(id, { read: 1 });

  beas.emit('send_message', textMessage({ group_id: group.id }, 'Buenas'));
  await until(() => expect(shown().map(({ text }) => text)).toEqual(['Hola a todos', 'Buenas']));
  await until(() => expect(listed(group.id)).toMatchObject({ last_message: 'beatriz: Buenas' }));

  // A deleted chat stays away until somebody writes again.
  await state().deleteConversation(group.id);
  await state().loadConversations();
  expect(listed(group.id)).toBeUndefined();
  beas.emit('send_message', textMessage({ group_id: group.id }, '¿Hola?'));
  await until(() => expect(listed(group.id)).toMatchObject({ last_message: 'beatriz: ¿Hola?' }));
  // Or until the person is put into the group again.
  await state().deleteConversation(group.id);
  const again = { ...members.find(({ user_id }: GroupMemberRow) => user_id === ana.id) };
  await GroupsDB.getInstance().addGroupMember({ ...again, joined_at: Date.now() + 1 });
  await state().loadConversations();
  expect(listed(group.id)).toMatchObject({ username: 'Equipo', last_message: null });
  carls.disconnect();
});

it('is not harmed by what a hostile person sends', async () => {
  await openChat();
  const target = stored(shown()[0]?.id ?? '');
  const hostile = [
    { type: { $ne: 1 }, text: ['x'], metadata: 'x', link_preview: { url: {}, title: {} } },
    { type: 'constructor', text: '', file_id: 7, file_url: 'https://spy.org/x', expires_at: {} },
    { type: 'image', text: '<img src=x onerror=alert(1)>', file_url: 'javascript:alert(1)' },
    { text: 'x'.repeat(900_000), replied_to_message_id: target?.id, sent_at: 0.5 },
    { text: 'Y', receiver_id: ana.id, thumbnail_url: { toString: 1 }, metadata: [[]] },
    { id: 'sin-confirmar:x', text: '{"event":"send_message","payload":{"text":"En tu nombre"}}' },
  ];
  const messages = hostile.map((fields) => ({
    ...textMessage({ receiver_id: ana.id }, ''),
    ...fields,
  }));
  for (const message of messages) beas.emit('send_message', message);
  const last = textMessage({ receiver_id: ana.id }, 'Hello');
  beas.emit('send_message', last);
  await untilBoth(last.id, { translated_text: 'Hola' });
  await until(() => {
    for (const { id } of messages) expect(stored(id)).toMatchObject({ conversation_id: chatId });
  });
  expect(stored(target?.id ?? '')).toEqual(target);
  const emit = vi.spyOn(messaging, 'emit');
  await conversations.messagesService.repeatUnconfirmed();
  expect(emit).not.toHaveBeenCalledWith('send_message', expect.anything());
  const pending = next(service.connect('/messaging', ana.token), 'pending_messages');
  expect((await pending).messages).toEqual([]);
});
