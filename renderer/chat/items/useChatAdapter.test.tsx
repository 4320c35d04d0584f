import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { MessageRow } from '../../../bridge';
import { translationService, useMessagesStore } from '../../conversations';
import {
  callSocketService,
  type MessagingEvents,
  messagingSocketService,
} from '../../core/sockets';
import { render } from '../../core/testing';
import { type ConversationAdapter, useChatAdapter } from './useChatAdapter';

const NOW = new Date('2026-05-01T10:00:00Z').getTime();
const initial = useMessagesStore.getState();
let adapter: ConversationAdapter;
let page: Awaited<ReturnType<typeof render>> | undefined;

const row = (id: string, fields: object = {}) =>
  ({ id, sender_id: 'ana', text: id, sent_at: NOW, is_local: 0, ...fields }) as MessageRow;
const set = (state: object) => act(async () => useMessagesStore.setState(state));

type Chat = Parameters<typeof useChatAdapter>;
const DIRECT: Chat = ['ana_me', false, 'me', 'ana'];
const GROUP: Chat = ['g1', true, 'me'];

function Probe({ chat }: { chat: Chat }) {
  adapter = useChatAdapter(...chat);
  return null;
}

async function open(chat: Chat = DIRECT) {
  page = await render(<Probe chat={chat} />);
}

/** As the service says it. */
async function hear<Name extends keyof MessagingEvents>(event: Name, payload: object) {
  const { listeners } = messagingSocketService as unknown as {
    listeners: Map<Name, ((payload: object) => void)[]>;
  };
  await act(async () => {
    for (const listener of listeners.get(event) ?? []) listener(payload);
  });
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(async () => {
  await page?.unmount();
  page = undefined;
  useMessagesStore.setState(initial, true);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('keeps the items of messages of which nothing changed, also when they are read anew', async () => {
  const ana = { id: 'ana_me', user_id: 'ana', username: 'ana', display_name: 'Ana' };
  useMessagesStore.setState({ messages: [row('m1'), row('m2')], conversations: [ana] });
  await open();
  const [first, second] = adapter.items;
  const { getById } = adapter;

  await set({
    messages: [row('m1'), row('m2', { text: 'otro' }), row('m3')],
    conversations: [{ ...ana, last_message: 'm3' }],
  });
  expect(adapter.items[0]).toBe(first);
  expect(adapter.items[1]).not.toBe(second);
  expect(adapter.getById).toBe(getById);
  expect(getById('m2')?.text).toBe('otro');

  await set({ conversations: [{ ...ana, display_name: 'Ana Ruiz' }] });
  expect(adapter.items.map(({ author }) => author.name)).toEqual(Array(3).fill('Ana Ruiz'));
});

it('tells of each action whether it succeeded', async () => {
  const store = {
    sendMessage: vi.fn(async () => row('new')),
    sendGroupMessage: vi.fn(async () => null),
    deleteMessageForMe: vi.fn(async () => false),
    deleteMessageForEveryone: vi.fn(async () => ({ success: true })),
  };
  const old = row('old', { is_local: 1, sent_at: NOW - 3_600_001 });
  useMessagesStore.setState({ ...store, messages: [old, row('own', { is_local: 1 })] });
  await open();
  expect(await adapter.send('Hola', { replyToId: 'm1' })).toEqual({ ok: true });
  expect(store.sendMessage).toHaveBeenCalledWith('ana', 'Hola', 'm1', undefined);
  expect(await adapter.remove('own')).toEqual({ ok: true });
  expect(store.deleteMessageForMe).not.toHaveBeenCalled();
  expect(await adapter.remove('old')).toEqual({ ok: false });
  await page?.unmount();

  await open(GROUP);
  expect(await adapter.send('Hola', { replyToId: null })).toEqual({ ok: false });
  expect(store.sendGroupMessage).toHaveBeenCalledWith('g1', 'Hola', null, undefined);
});

it('translates a message once and keeps the translation', async () => {
  const translate = vi.spyOn(translationService, 'translate');
  translate.mockResolvedValue({ ok: true, text: 'Hello' });
  const storeTranslation = vi.fn(async () => {});
  useMessagesStore.setState({
    storeTranslation,
    messages: [row('m1', { detected_language: 'es' }), row('m2', { text: ' ' })],
  });
  await open();
  const [message, empty] = adapter.items;
  if (!message || !empty) throw new Error('There are no messages');
  expect(await adapter.translate(message, 'es')).toEqual({ ok: false, reason: 'mismoIdioma' });
  expect(await adapter.translate(empty, 'en')).toEqual({ ok: false, reason: 'fallo' });
  expect(await adapter.translate(message, 'en')).toEqual({ ok: true });
  expect(storeTranslation.mock.calls).toEqual([[message.raw, { text: 'Hello', language: 'en' }]]);
  const isConnected = vi.spyOn(callSocketService, 'isConnected').mockReturnValue(true);
  for (const [reason, told] of [
    ['failed', 'fallo'],
    ['unsupported', 'parNoSoportado'],
  ] as const) {
    translate.mockResolvedValue({ ok: false, reason });
    expect(await adapter.translate(message, 'eu')).toEqual({ ok: false, reason: told });
  }
  isConnected.mockReturnValue(false);
  expect(await adapter.translate(message, 'eu')).toEqual({ ok: false, reason: 'sinConexion' });
});

it('names who is typing in this conversation, until they stop, send or fall silent', async () => {
  await open();
  await hear('user_typing', { user_id: 'luis', username: 'Luis' });
  expect(adapter.typingNames).toEqual([]);
  await hear('user_typing', { user_id: 'ana', username: 'Ana' });
  expect(adapter.typingNames).toEqual(['Ana']);
  await hear('user_stop_typing', { user_id: 'ana' });
  expect(adapter.typingNames).toEqual([]);
  await hear('user_typing', { user_id: 'ana', username: 'ana' });
  await set({ conversations: [{ id: 'ana_me', user_id: 'ana', display_name: 'Ana Gil' }] });
  expect(adapter.typingNames).toEqual(['Ana Gil']);
  await hear('new_message', { id: 'm1', sender_id: 'ana' });
  expect(adapter.typingNames).toEqual([]);
  await page?.unmount();

  await open(GROUP);
  await hear('member_typing', { group_id: 'g2', user_id: 'ana', username: 'Ana' });
  await hear('member_typing', { group_id: 'g1', user_id: 'me', username: 'Yo' });
  await hear('member_typing', { group_id: 'g1', user_id: 'luis' });
  expect(adapter.typingNames).toEqual(['']);
  await act(async () => vi.advanceTimersByTime(6000));
  expect(adapter.typingNames).toEqual([]);
});

it('tells the other person every 2.5 seconds of typing, and once of its end', async () => {
  const start = vi.spyOn(messagingSocketService, 'sendTyping').mockReturnValue();
  const stop = vi.spyOn(messagingSocketService, 'sendStopTyping').mockReturnValue();
  await open();
  for (let key = 0; key <= 90; key += 1) {
    adapter.onTyping();
    vi.advanceTimersByTime(100);
  }
  expect(start.mock.calls).toEqual(Array(4).fill(['ana']));
  expect(stop).not.toHaveBeenCalled();
  vi.advanceTimersByTime(3000);
  expect(stop.mock.calls).toEqual([['ana']]);

  adapter.onTyping();
  await page?.unmount();
  expect(stop).toHaveBeenCalledTimes(2);
  vi.advanceTimersByTime(10_000);
  expect(stop).toHaveBeenCalledTimes(2);

  await set({ sendMessage: async () => null, editMessage: async () => true });
  await open();
  adapter.onTyping();
  await adapter.send('Hola', { replyToId: null, linkPreview: null });
  expect(stop).toHaveBeenCalledTimes(3);
  adapter.onTyping();
  await adapter.edit('m1', 'Hola');
  expect(stop).toHaveBeenCalledTimes(4);
});
