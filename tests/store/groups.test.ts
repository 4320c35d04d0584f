// @vitest-environment happy-dom
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { GroupMemberCacheRow, GroupRow } from '../../bridge';
import { API_URL, SOCKET_URL } from '../../renderer/core/constants';
import { desktopApi } from '../../renderer/core/desktop';
import { fakeService, signInAs } from '../../renderer/core/testing';
import { contactsService, groupsService } from '../../renderer/people';
import { fetchMissingPeople, GroupsDB } from '../../renderer/store';
import { openStore, type TestStore } from './openStore';

const groups = GroupsDB.getInstance();
let store: TestStore;

fetchMissingPeople.handIn((ids) => contactsService.getUsersInfoByIds(ids));

beforeEach(async () => {
  store = openStore();
  await store.signIn('ana');
  await groups.insertGroup(team);
});

afterEach(() => {
  vi.restoreAllMocks();
  store.close();
});

const team: GroupRow = {
  id: 'g1',
  name: 'Equipo',
  created_by: 'ana',
  created_at: 1,
  updated_at: 2,
};
const addMember = (user_id: string, role: 'admin' | 'member' = 'member', group_id = 'g1') =>
  groups.addGroupMember({ group_id, user_id, username: user_id, role, joined_at: 3 });
const profile = (user_id: string): GroupMemberCacheRow => ({
  group_id: 'g1',
  user_id,
  username: user_id,
  display_name: '',
  avatar_url: null,
  preferred_language: 'fr',
  is_online: 1,
  cached_at: 4,
});

describe('a group', () => {
  it('is stored with all its notices on, and only with a picture of the service', async () => {
    expect(await groups.getGroup('g1')).toEqual({
      ...team,
      description: null,
      avatar_url: null,
      show_member_left: 1,
      show_member_removed: 1,
      show_member_added: 1,
    });
    const pictures = { 'https://elsewhere.org/a.png': null, '/a.png': `${SOCKET_URL}/a.png` };
    for (const [avatar_url, stored] of Object.entries(pictures)) {
      await groups.insertGroup({ ...team, avatar_url, show_member_left: 0 });
      expect(await groups.getGroup('g1')).toMatchObject({
        avatar_url: stored,
        show_member_left: 0,
      });
      await groups.updateGroup('g1', { avatar_url });
      expect(await groups.getGroup('g1')).toMatchObject({ avatar_url: stored });
    }
    expect(await groups.getGroup('g2')).toBeNull();
  });

  it('keeps no more of its texts than their fields take, also of what was stored before', async () => {
    const endless = { name: 'N'.repeat(99), description: 'd'.repeat(999) };
    const cut = { name: 'N'.repeat(50), description: 'd'.repeat(200) };
    await groups.insertGroup({ ...team, ...endless });
    expect(await groups.getGroup('g1')).toMatchObject(cut);
    await groups.updateGroup('g1', { ...endless });
    expect(await groups.getGroup('g1')).toMatchObject(cut);
    await desktopApi.db.updateGroup('g1', endless);
    await groups.cleanCorruptedRecords();
    expect(await groups.getGroup('g1')).toMatchObject(cut);
  });

  it('is refused without an id', async () => {
    const before = store.rows();
    for (const id of ['', 'null', 'undefined']) {
      await expect(groups.insertGroup({ ...team, id })).rejects.toThrow(
        `Cannot insert group without valid ID. Group: {"id":"${id}"`,
      );
    }
    expect(store.rows()).toEqual(before);
  });

  it('comes first in the list after a change, whatever time the change names', async () => {
    await groups.insertGroup({ ...team, id: 'g2', name: 'Viaje', updated_at: 1000 });
    await groups.updateGroup('g1', { name: 'Equipo al 100%', updated_at: 5 });
    expect((await groups.getUserGroups('ana')).map(({ id }) => id)).toEqual(['g1', 'g2']);

    await addMember('ana');
    await addMember('bea', 'member', 'g2');
    const find = async (user: string, text: string) =>
      (await groups.searchGroups(user, text)).map(({ id }) => id);
    expect(await find('ana', 'equipo')).toEqual(['g1']);
    expect(await find('ana', '%')).toEqual(['g1']);
    expect(await find('ana', '')).toEqual(['g1']);
    expect(await find('bea', '%')).toEqual([]);
  });

  it('without a proper id, from an earlier version, goes once', async () => {
    const leave = () =>
      store.database.run(
        `INSERT INTO groups (id, name, created_by, created_at, updated_at)
        VALUES ('undefined', 'x', 'x', 1, 1), (NULL, 'x', 'x', 1, 1)`,
        [],
      );
    leave();
    await groups.init();
    expect(await groups.getUserGroups('ana')).toHaveLength(1);
    leave();
    await groups.init();
    expect(await groups.getUserGroups('ana')).toHaveLength(3);
  });
});

describe('members', () => {
  it('have a role', async () => {
    for (const name of ['zoe', 'bea']) await addMember(name);
    await addMember('ana', 'admin');
    await addMember('leo');
    await groups.removeGroupMember('g1', 'leo');
    expect((await groups.getGroupMembers('g1')).map(({ username }) => username)).toEqual([
      'bea',
      'zoe',
      'ana',
    ]);
    expect(await groups.getGroupMemberCount('g1')).toBe(3);
    await groups.updateMemberRole('g1', 'bea', 'admin');
    expect(await groups.isAdmin('g1', 'bea')).toBe(true);
    expect(await groups.isAdmin('g1', 'zoe')).toBe(false);
    expect(await groups.isMember('g1', 'zoe')).toBe(true);
    expect(await groups.isMember('g1', 'leo')).toBe(false);
  });

  it('have the same profile in all groups, as far as it is told', async () => {
    await addMember('bea');
    await groups.cacheMember(profile('bea'));
    await groups.updateMemberProfile('bea', 'beatriz', 'Beatriz', 'new.jpg', '');
    const told = { username: 'beatriz', display_name: 'Beatriz', avatar_url: 'new.jpg' };
    expect(await groups.getGroupMembers('g1')).toMatchObject([told]);
    expect(await groups.getCachedMember('g1', 'bea')).toMatchObject({
      ...told,
      preferred_language: 'fr',
    });
    await groups.updateMemberProfile('bea', 'beatriz', 'Beatriz', null);
    expect(await groups.getGroupMembers('g1')).toMatchObject([{ avatar_url: null }]);
    expect(await groups.getCachedMember('g1', 'bea')).toMatchObject({ avatar_url: null });

    await addMember('bea');
    expect(await groups.getGroupMembers('g1')).toMatchObject([
      { username: 'bea', display_name: null, avatar_url: null },
    ]);
    await groups.insertGroup(team);
    expect(await groups.getGroupMembers('g1')).toEqual([]);
    expect(await groups.getAllCachedMembers('g1')).toEqual([]);
  });

  it('are asked of the service when their profile is not here yet', async () => {
    const asked: unknown[] = [];
    vi.stubGlobal('fetch', async (address: string, { body }: RequestInit) => {
      const { user_ids: ids } = JSON.parse(String(body));
      asked.push([address, ids.length]);
      const data = ids.map((id: string) => ({
        id,
        username: id,
        displayName: { Valid: id === 'user 1', String: 'Uno' },
        profile_picture_url: 'https://elsewhere.org/a.png',
        preferredLanguage: 'de',
        isOnline: true,
      }));
      return new Response(JSON.stringify({ data }));
    });
    await groups.cacheMember(profile('bea'));
    await groups.cacheGroupMembersBatch('g1', ['bea']);
    expect(asked).toEqual([]);

    const many = Array.from({ length: 150 }, (_, number) => `user ${number}`);
    await groups.cacheGroupMembersBatch('g1', ['bea', ...many]);
    expect(asked).toEqual([[`${API_URL}/users/batch`, 100]]);
    const cached = await groups.getAllCachedMembers('g1');
    expect(cached).toHaveLength(101);
    expect(cached[0]).toMatchObject({ user_id: 'bea', cached_at: 4, display_name: null });
    expect(await groups.getCachedMember('g1', 'user 1')).toMatchObject({
      display_name: 'Uno',
      avatar_url: null,
      preferred_language: 'de',
      is_online: 1,
    });
    expect(await groups.getCachedMember('g1', 'user 2')).toMatchObject({ display_name: null });

    vi.stubGlobal('fetch', async () => new Response('{"message": "busy"}', { status: 503 }));
    await groups.cacheGroupMembersBatch('g1', ['leo']);
    expect(await groups.getCachedMember('g1', 'leo')).toBeNull();
  });
});

it('closes the chat of a group without the person or that is no more, not of one that has yet to come', async () => {
  vi.spyOn(groupsService, 'getCurrentUserId').mockReturnValue('ana');
  expect(await groupsService.wasLeft('g1')).toBe(false);
  await addMember('ana');
  await addMember('bea');
  expect(await groupsService.wasLeft('g1')).toBe(false);
  await groups.removeGroupMember('g1', 'ana');
  expect(await groupsService.wasLeft('g1')).toBe(true);
  await groups.deleteGroup('g1');
  expect(await groupsService.wasLeft('g1')).toBe(true);
  expect(await groupsService.wasLeft('g2')).toBe(false);
});

it('asks only for the people of groups that are not here yet, and writes only what is new', async () => {
  signInAs('ana');
  const service = fakeService();
  const listed = [team, { ...team, id: 'g2' }, { ...team, id: 'g3' }];
  const people = ['bea', 'ana'].map((user_id) => ({ user_id, username: user_id }));
  service.replies['GET /groups'] = () => ({ body: { groups: listed } });
  for (const { id } of listed) {
    service.replies[`GET /groups/${id}/members`] = { body: { members: people } };
  }
  service.replies['GET /groups/g3/members'] = { status: 429 };
  const fetchAll = async () => {
    service.requests.length = 0;
    await groupsService.fetchUserGroups();
    return service.requests.map(({ call }) => call).filter((call) => call.includes('members'));
  };
  expect(await fetchAll()).toHaveLength(3);
  expect(await groups.getGroupMembers('g1')).toMatchObject([
    { user_id: 'ana', role: 'member' },
    { user_id: 'bea' },
  ]);
  const before = store.rows();
  expect(await fetchAll()).toEqual(['GET /groups/g3/members']);
  expect(store.rows()).toEqual(before);
  service.replies['GET /groups/g3/members'] = { body: { members: people } };
  listed[0] = { ...team, name: 'Otro' };
  await fetchAll();
  expect(await fetchAll()).toEqual([]);
  expect((await groups.getGroup('g1'))?.name).toBe('Otro');
  signInAs(null);
});

it('tells when the database is closed, but reads no profiles then', async () => {
  store.database.close();
  for (const change of [
    () => groups.insertGroup(team),
    () => groups.deleteGroup('g1'),
    () => groups.updateMemberRole('g1', 'ana', 'admin'),
    () => groups.isMember('g1', 'ana'),
    () => groups.cacheMember(profile('ana')),
  ]) {
    await expect(change()).rejects.toThrow('Database not initialized');
  }
  expect(await groups.getAllCachedMembers('g1')).toEqual([]);
  expect(await groups.getCachedMember('g1', 'ana')).toBeNull();
  await groups.updateMemberProfile('ana', 'ana', 'Ana');
});
