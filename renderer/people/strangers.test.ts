import { act } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { renderHook, signInAs } from '../core/testing';
import { contactsService } from './contactsService';
import { ContactsStore } from './contactsStore';
import {
  findStrangerHandle,
  strangerHandle,
  useStrangerHandle,
  useStrangerHandles,
} from './strangers';

const BERTA = { id: 'row', userId: 'b1', odooId: 'b1', username: 'berta', isOnline: false };

afterEach(() => {
  ContactsStore.setState(ContactsStore.getInitialState(), true);
  signInAs(null);
  vi.restoreAllMocks();
});

it.each([
  ['a stranger with the name of a contact', 'x1', 'zoe', 'Berta Ruiz', '@zoe'],
  ['one who writes a user name into theirs', 'x1', 'zoe', 'Berta Ruiz · @berta', '@zoe'],
  ['one whose user name only looks like their name', 'x1', 'berta_', 'Berta', '@berta_'],
  ['one who has no other name', 'x1', 'zoe', 'zoe', undefined],
  ['one who has none at all', 'x1', 'x1', 'Usuario', undefined],
  ['the contact', 'b1', 'berta', 'Berta Ruiz', undefined],
])('tells %s by their user name', (_who, userId, username, name, handle) => {
  expect(strangerHandle({ userId, username, name }, [BERTA])).toBe(handle);
  expect(strangerHandle({ userId, username, name }, null)).toBeUndefined();
});

it('asks who calls only once the contacts are known, and only for strangers', async () => {
  signInAs('ana');
  const ask = vi.spyOn(contactsService, 'getUserInfoById');
  ask.mockResolvedValue({ id: 'x1', username: 'zoe', isOnline: false, isContact: false });
  expect(await findStrangerHandle('x1', 'Berta Ruiz')).toBeUndefined();
  ContactsStore.setState({ contacts: [BERTA], areContactsKnown: true });
  expect(await findStrangerHandle('b1', 'Berta Ruiz')).toBeUndefined();
  expect(ask).not.toHaveBeenCalled();
  expect(await findStrangerHandle('x1', 'Berta Ruiz')).toBe('@zoe');
  ask.mockRejectedValue(new Error('404'));
  expect(await findStrangerHandle('x1', 'Berta Ruiz')).toBeUndefined();
});

it('asks once who calls, whichever contacts come and go meanwhile', async () => {
  signInAs('ana');
  const ask = vi.spyOn(contactsService, 'getUserInfoById');
  ask.mockResolvedValue({ id: 'x1', username: 'zoe', isOnline: false, isContact: false });
  ContactsStore.setState({ contacts: [BERTA], areContactsKnown: true });
  const hook = await renderHook((id: string) => useStrangerHandle(id, 'Berta Ruiz'), 'x1');
  await vi.waitFor(() => expect(hook.shown.current).toBe('@zoe'));
  for (const isOnline of [true, false]) {
    await act(async () => ContactsStore.setState({ contacts: [{ ...BERTA, isOnline }] }));
  }
  expect(ask).toHaveBeenCalledOnce();
  await act(async () => ContactsStore.setState({ contacts: [{ ...BERTA, odooId: 'x1' }] }));
  expect(hook.shown.current).toBeUndefined();
  await hook.unmount();
});

it('asks once for all strangers of a list, and never for the person', async () => {
  signInAs('ana');
  const ask = vi.spyOn(contactsService, 'getUsersInfoByIds');
  ask.mockResolvedValue([{ id: 'x1', username: 'zoe', isOnline: false, isContact: false }]);
  ContactsStore.setState({ contacts: [BERTA], areContactsKnown: true });
  const ids = ['x1', 'b1', 'ana', undefined, 'x1', 'x2'];
  const hook = await renderHook(useStrangerHandles, ids);
  await vi.waitFor(() => expect(hook.shown.current('x1', 'Berta Ruiz')).toBe('@zoe'));
  expect(ask).toHaveBeenCalledExactlyOnceWith(['x1', 'x2']);
  expect(['b1', 'ana', 'x2'].map((id) => hook.shown.current(id, 'Berta Ruiz'))).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
  await hook.unmount();
});
