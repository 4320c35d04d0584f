import { afterEach, expect, it, vi } from 'vitest';
import { contactsService } from '../../people';
import { MessagesDatabase, type StoredConversation } from '../../store';
import { messagesService } from './messagesService';

const database = MessagesDatabase.getInstance();

afterEach(() => {
  vi.restoreAllMocks();
});

it('lists conversations under the names that the contacts have', async () => {
  const row = (id: string, fields: object = {}) =>
    ({ id, user_id: id, username: id, ...fields }) as StoredConversation;
  const contact = (odooId: string, fields: object) => ({ odooId, username: odooId, ...fields });
  vi.spyOn(database, 'getConversations').mockResolvedValue([
    row('ana'),
    row('bea', { display_name: 'Bea Gil' }),
    row('leo'),
  ]);
  vi.spyOn(contactsService, 'getContacts').mockResolvedValue([
    contact('ana', { displayName: 'Ana Sol' }),
    contact('bea', { username: 'bea2', displayName: 'Bea' }),
  ] as never);
  const rename = vi.spyOn(database, 'updateConversationUsername').mockRejectedValue(new Error());
  const listed = await messagesService.getConversations();
  expect(listed.map(({ username, display_name }) => [username, display_name])).toEqual([
    ['ana', 'Ana Sol'],
    ['bea2', 'Bea Gil'],
    ['leo', undefined],
  ]);
  expect(rename).toHaveBeenCalledExactlyOnceWith('bea', 'bea2');
});

it('lists conversations although the service never names the contacts', async () => {
  const stored = { id: 'ana', user_id: 'ana', username: 'ana' } as StoredConversation;
  vi.spyOn(database, 'getConversations').mockResolvedValue([stored]);
  vi.spyOn(contactsService, 'getContacts').mockReturnValue(new Promise(() => {}));
  expect(await messagesService.getConversations()).toMatchObject([stored]);
});
