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

it('shows people as the contacts know them now, whichever contact comes first', () => {
  const contacts = [
    contact('other', { username: ' Bea ', displayName: 'Beatriz', avatarUrl: '/b.png' }),
    contact('b1', { username: 'renamed', isOnline: true }),
    contact('b1', { displayName: 'Twice in the list' }),
  ];
  const overlay: OnlineOverlay = { ids: new Set(['me_c1']), usernames: new Set(['dan']) };
  const rows = [
    row('b1', { username: 'bea', avatar: '/old.png' }),
    row('b1', { username: 'gone' }),
    row('c1', { display_name: 'Carla', avatar: '/c.png' }),
    row('d1', { username: 'Dan' }),
    row('g1', { username: 'bea', display_name: 'x', is_group: true, avatar: '/g.png' }),
  ];
  const shown = completeConversations(rows, contacts, overlay);
  expect(shown.map((one) => [one.display_name, one.avatar_url, one.isOnline])).toEqual([
    ['Beatriz', '/b.png', false],
    ['renamed', undefined, true],
    ['Carla', '/c.png', true],
    ['Dan', undefined, true],
    ['bea', '/g.png', false],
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
