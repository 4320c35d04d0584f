import { afterEach, expect, it, vi } from 'vitest';
import { type Contact, ContactsStore, contactsService, type UserInfo } from '../../people';
import { MessagesDatabase, type StoredConversation, unknownName } from '../../store';
import { messagesService } from './messagesService';

const database = MessagesDatabase.getInstance();

afterEach(() => {
  ContactsStore.setState({ contacts: [], areContactsKnown: false });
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

it('lists conversations before the service has named the contacts, and tells when it has', async () => {
  const stored = { id: 'ana', user_id: 'ana', username: 'ana' } as StoredConversation;
  vi.spyOn(database, 'getConversations').mockResolvedValue([stored]);
  let answer = (_contacts: Contact[]) => {};
  vi.spyOn(contactsService, 'getContacts').mockReturnValue(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  const named = vi.fn();
  expect(await messagesService.getConversations(named)).toMatchObject([stored]);
  expect(named).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(contactsService.getContacts).toHaveBeenCalled());
  answer([{ odooId: 'ana', username: 'ana', displayName: 'Ana Sol' } as Contact]);
  await vi.waitFor(() => expect(named).toHaveBeenCalledOnce());
  expect(named.mock.lastCall).toMatchObject([[{ id: 'ana', display_name: 'Ana Sol' }]]);
});

it('asks the service, once, how people call themselves who are no contacts', async () => {
  const row = (user_id: string, username: string) =>
    ({ id: `ana_${user_id}`, user_id, username }) as StoredConversation;
  // Zoe never wrote; the messages of the others told the names of their accounts.
  const rows = [row('zoe', unknownName()), row('dora', 'dora88'), row('leo', 'leo')];
  vi.spyOn(database, 'getConversations').mockResolvedValue(rows);
  vi.spyOn(contactsService, 'getContacts').mockResolvedValue([]);
  const rename = vi
    .spyOn(database, 'updateConversationUserInfo')
    .mockImplementation(async (id, { username, displayName }) => {
      const named = { username, display_name: displayName };
      Object.assign(rows.find((one) => one.id === id) ?? {}, named);
    });
  const ask = vi.spyOn(contactsService, 'getUsersInfoByIds').mockRejectedValueOnce(new Error());
  ask.mockResolvedValue([
    { id: 'zoe', username: 'zoe_k', displayName: 'Zoe' },
    { id: 'dora', username: 'dora88', displayName: 'Dora Paz' },
    { id: 'leo', username: 'leo' },
  ] as UserInfo[]);
  vi.spyOn(console, 'warn').mockReturnValue();
  const named = vi.fn();
  for (let list = 1; list <= 3; list += 1) {
    await messagesService.getConversations(named);
    await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(Math.min(list, 2)));
  }
  expect(named.mock.calls).toMatchObject([
    [null],
    [[{ username: 'zoe_k' }, { display_name: 'Dora Paz' }]],
  ]);
  expect(rename.mock.calls).toMatchObject([
    ['ana_zoe', { username: 'zoe_k', displayName: 'Zoe' }],
    ['ana_dora', { username: 'dora88', displayName: 'Dora Paz' }],
  ]);

  // Leo's conversation was deleted and begun anew.
  rows[2] = row('leo', unknownName());
  await messagesService.getConversations(named);
  await vi.waitFor(() => expect(named).toHaveBeenCalledTimes(3));
  expect(rename.mock.lastCall).toMatchObject(['ana_leo', { username: 'leo' }]);
});
