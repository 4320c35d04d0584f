import { act } from 'react';
import { afterEach, beforeAll, expect, it, vi } from 'vitest';
import { changeAppLanguage, i18nReady } from '../../core/language';
import { render } from '../../core/testing';
import { ConversationListItem } from './ConversationListItem';
import type { ListedConversation } from './listedConversations';

let page: Awaited<ReturnType<typeof render>>;

beforeAll(async () => {
  await i18nReady;
  await changeAppLanguage('es');
});
afterEach(async () => {
  await page.unmount();
  vi.useRealTimers();
});

async function show(fields: Partial<ListedConversation>) {
  const conversation = { id: 'a_b', user_id: 'b', username: 'bea', isOnline: false, ...fields };
  page = await render(
    <ConversationListItem
      conversation={conversation}
      isActive={false}
      onClick={() => {}}
      onMenuClick={() => {}}
    />,
  );
  const text = (selector: string) => page.container.querySelector(selector)?.textContent ?? null;
  return {
    preview: text('.conversation-preview'),
    time: text('.conversation-time'),
    unread: text('.unread-count'),
    mark:
      page.container.querySelector('.conversation-line [role=img]')?.getAttribute('aria-label') ??
      (page.container.querySelector('.conversation-no-mark') ? 'room' : null),
    has: (selector: string) => page.container.querySelector(selector) !== null,
  };
}

const own = { last_message: 'Hola', last_message_is_local: 1 } as const;

it.each<[string, Partial<ListedConversation>, Record<string, string | null>]>([
  ['nothing', { last_message: ' ' }, { preview: 'Sin mensajes', unread: null, mark: null }],
  [
    'a long message',
    { last_message: `  ${'👍'.repeat(40)}`, unread_count: 150 },
    { preview: `${'👍'.repeat(35)}...`, unread: '99+150 mensajes sin leer' },
  ],
  ['an own message', own, { mark: 'Enviado' }],
  ['one that waits', { ...own, last_message_send_status: 'pending' }, { mark: 'Enviando…' }],
  [
    'one that failed',
    { ...own, last_message_send_status: 'failed' },
    { mark: 'No se pudo enviar el mensaje' },
  ],
  ['a delivered one', { ...own, last_message_delivered: 1 }, { mark: 'Entregado' }],
  ['a read one', { ...own, last_message_read: 1 }, { mark: 'Leído' }],
  ["a friend's message", { last_message: 'Hola' }, { mark: null }],
  ["a group's message", { last_message: 'Ana: Hola', is_group: true }, { mark: 'room' }],
  ["one's own in a group", { ...own, is_group: true }, { preview: 'Tú: \u2068Hola\u2069' }],
  ['somebody who is there', { isOnline: true, last_message_time: 1 }, { time: 'en línea' }],
  ['an old message', { last_message_time: Date.UTC(2020, 4, 3, 12) }, { time: '3/5/2020' }],
  ['no time', {}, { time: null }],
])('tells of %s', async (_name, fields, expected) => {
  expect(await show(fields)).toMatchObject(expected);
});

it('strikes a cancelled meeting through, which nobody can be online in', async () => {
  const { has } = await show({ is_meeting: true, meeting_status: 'cancelled' });
  expect([has('.conversation-cancelled'), has('.avatar-dot')]).toEqual([true, false]);
  await page.unmount();
  const friend = await show({});
  expect([friend.has('.conversation-cancelled'), friend.has('.avatar-dot')]).toEqual([false, true]);
});

it('keeps the time true while nothing else happens', async () => {
  vi.useFakeTimers();
  expect(await show({ last_message_time: Date.now() })).toMatchObject({ time: 'ahora' });
  await act(async () => vi.advanceTimersByTime(120_000));
  expect(page.container.querySelector('.conversation-time')?.textContent).toBe('hace 2m');
});
