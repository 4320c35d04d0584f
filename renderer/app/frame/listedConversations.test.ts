import { beforeAll, expect, it } from 'vitest';
import type { ConversationSummary } from '../../conversations';
import { changeAppLanguage, i18nReady } from '../../core/language';
import type { Contact, OnlineOverlay } from '../../people';
import {
  type ConversationFilter,
  completeConversations,
  conversationFilter,
  matchesConversationSearch,
} from './listedConversations';
import { localizeLastMessage } from './localizeLastMessage';

beforeAll(async () => {
  await i18nReady;
  await changeAppLanguage('en');
});

const row = (id: string, fields: Partial<ConversationSummary> = {}): ConversationSummary => ({
  id: `me_${id}`,
  user_id: id,
  username: id,
  ...fields,
});
const contact = (userId: string, fields: Partial<Contact>): Contact => ({
  id: `entry of ${userId}`,
  userId,
  odooId: userId,
  username: userId,
  isOnline: false,
  ...fields,
});

it('shows people as the contacts know them now, and nobody else as them', () => {
  const contacts = [
    contact('b1', { username: 'renamed', avatarUrl: '/b.png', isOnline: true }),
    contact('b1', { displayName: 'Twice in the list' }),
    contact('e1', { userId: undefined, displayName: 'Just added' }),
    contact('d1', { username: ' Dan ', displayName: 'Daniel' }),
  ];
  const overlay: OnlineOverlay = { ids: new Set(['c1']), usernames: new Set(['dan']) };
  const rows = [
    row('b1', { username: 'bea', avatar: '/old.png' }),
    row('c1', { display_name: 'Carla', avatar: '/c.png' }),
    row('e1', { avatar: '/taken-away.png' }),
    row('', { username: 'Dan' }),
    row('stranger', { username: 'dan' }),
    row('g1', { username: 'renamed', display_name: 'x', is_group: true, avatar: '/g.png' }),
    row('', { username: 'Dan', is_meeting: true }),
  ];
  const shown = completeConversations(rows, contacts, overlay);
  expect(shown.map((one) => [one.display_name, one.avatar_url, one.isOnline])).toEqual([
    ['renamed', '/b.png', true],
    ['Carla', '/c.png', true],
    ['Just added', undefined, false],
    ['Daniel', undefined, true],
    ['dan', undefined, false],
    ['renamed', '/g.png', false],
    ['Dan', undefined, false],
  ]);
});

it.each<[ConversationFilter, string, string[]]>([
  ['todos', '', ['ana', 'team', 'planning']],
  ['chats', '', ['ana']],
  ['grupos', '', ['team']],
  ['reuniones', ' ANA ', ['planning']],
  ['todos', 'iñigo', ['team']],
  ['todos', 'image', ['team']],
  ['todos', 'imagen', ['team']],
])('keeps of "%s" with the search "%s" %j', (filter, search, kept) => {
  const rows = [
    row('ana'),
    row('team', { is_group: true, display_name: 'Inigo & co', last_message: 'Bea: 📷 Imagen' }),
    row('planning', { is_meeting: true, last_message: '¿Está Ána?' }),
  ];
  const ids = rows
    .filter((one) => conversationFilter(one, filter) && matchesConversationSearch(one, search))
    .map((one) => one.user_id);
  expect(ids).toEqual(kept);
});

it.each([
  ['📎 Archivo', '📎 File'],
  ['Ana: 📷 Foto', 'Ana: 📷 Image'],
  ['Mira 📷 Foto', 'Mira 📷 Foto'],
  ['Hola', 'Hola'],
])('shows the stored preview "%s" as "%s"', (stored, shown) => {
  expect(localizeLastMessage(stored)).toBe(shown);
});
