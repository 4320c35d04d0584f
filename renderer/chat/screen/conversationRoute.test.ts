import { expect, it } from 'vitest';
import type { ConversationSummary } from '../../conversations';
import type { Contact } from '../../people';
import { parseConversationRoute, resolveChatContact } from './conversationRoute';

it.each([
  ['ana_me', null, { isGroup: false, userId: 'ana' }],
  ['ana_me', { isGroup: true }, { isGroup: true, userId: 'ana_me' }],
  ['ana_me', { userId: 'leo' }, { isGroup: false, userId: 'leo' }],
  ['club_1', null, { isGroup: true, userId: 'club_1' }],
  ['9f-3e', null, { isGroup: true, userId: '9f-3e' }],
  ['9f-3e', { isGroup: false }, { isGroup: false, userId: '9f-3e' }],
  ['a_b_c', { userId: 'g1' }, { isGroup: true, userId: 'g1' }],
])('reads the route %s with the state %j', (id, state, peer) => {
  expect(parseConversationRoute(id, state, 'me', ['club_1'])).toEqual(peer);
});

it('knows a person by their id first, then by their name, then by what the list tells', () => {
  const contact = (odooId: string, username: string) =>
    ({ id: `entry-${odooId}`, odooId, username, isOnline: false }) as Contact;
  const contacts = [contact('new', 'Ana'), contact('ana', 'ana2')];
  const rows: ConversationSummary[] = [
    { id: 'g1', user_id: 'leo', username: 'leo', is_group: true },
    { id: 'leo_me', user_id: 'leo', username: 'leo', display_name: 'Leo' },
  ];
  const find = (userId: string, username: string, isGroup = false) =>
    resolveChatContact(contacts, rows, { userId, username, isGroup });
  expect(find('ana', 'ana')).toBe(contacts[1]);
  expect(find('', 'ANA')).toBe(contacts[0]);
  expect(find('leo', '')).toMatchObject({ userId: 'leo', displayName: 'Leo' });
  expect(find('eva', 'eva')).toMatchObject({ odooId: 'eva', username: 'eva' });
  expect([find('eva', ''), find('ana', 'ana', true)]).toEqual([undefined, undefined]);
});
