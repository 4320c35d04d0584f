import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { MessagingEvents } from '../renderer/core/sockets';
import { startTestService, type TestService, type TestUser, textMessage } from '../service/testing';
import { openServicePage } from './servicePage';
import type { TestStore } from './store/openStore';

/** A busy machine may need it; a fast one never waits for it. */
const PATIENCE = { timeout: 20_000 };

let service: TestService;
let page: ReturnType<typeof openServicePage>;
let store: TestStore;
let people: typeof import('../renderer/people');
let sockets: typeof import('../renderer/core/sockets');
let bea: TestUser;
let carl: TestUser;
let ana: TestUser;
/** The list of chats shows the groups, too. */
const loadConversations = vi.fn(async () => {});

beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana', { display_name: 'Ana' });
  bea = await service.signUp('beatriz', { display_name: 'Bea', preferred_language: 'en' });
  carl = await service.signUp('carlos');
  page = openServicePage(service);
  store = await page.signIn(ana);
  people = await import('../renderer/people');
  people.onGroupsChanged.handIn(loadConversations);
  sockets = await import('../renderer/core/sockets');
  await sockets.callSocketService.connect();
  await sockets.messagingSocketService.connect();
});

afterAll(async () => {
  sockets?.callSocketService.disconnect();
  sockets?.messagingSocketService.disconnect();
  store?.close();
  await page?.close();
  await service?.close();
});

const state = () => people.ContactsStore.getState();
const groups = () => people.GroupsStore.getState();

/** A call of another person. */
async function as(user: TestUser, method: string, path: string, body?: object) {
  const answer = await service.request(method, `/api${path}`, { token: user.token, body });
  expect(answer.status).toBe(200);
  return answer.body;
}

it('finds a person, follows them, and keeps them away', async () => {
  const release = state().setupSocketListeners();
  await state().searchUsers('beat');
  expect(state().searchResults).toMatchObject([{ odooId: bea.id, displayName: 'Bea' }]);
  expect(await state().addContact(bea.id)).toBe(true);
  expect(await state().addContact(bea.id)).toBe(true);
  await state().loadContacts();
  expect(state().contacts).toHaveLength(1);
  expect(state().searchResults[0]?.isContact).toBe(true);

  const herSocket = service.connect('/', bea.token);
  herSocket.emit('user_status_update', { isOnline: true, active: true });
  await vi.waitFor(() => expect(state().contacts[0]?.isOnline).toBe(true), PATIENCE);
  herSocket.emit('user_status_update', { isOnline: true, active: false });
  await vi.waitFor(() => expect(state().contacts[0]?.isOnline).toBe(false), PATIENCE);
  await as(bea, 'PATCH', '/users/profile', { display_name: 'Beatriz' });
  await vi.waitFor(() => expect(state().contacts[0]?.displayName).toBe('Beatriz'), PATIENCE);
  expect(await people.contactsService.getUsersPresence(['beatriz'])).toMatchObject({
    beatriz: { isOnline: true },
  });

  const herMessages = service.connect('/messaging', bea.token);
  herMessages.emit('send_message', textMessage({ receiver_id: ana.id }, 'Hello'));
  await vi.waitFor(async () => {
    await state().loadFrequentContacts();
    expect(state().frequentContacts).toMatchObject([{ odooId: bea.id, preferredLanguage: 'en' }]);
  }, PATIENCE);

  expect(await state().bloquear(bea.id)).toBe(true);
  await state().recargarBloqueados();
  expect(state().estaBloqueado(bea.id)).toBe(true);
  expect(await people.blocksService.losBloqueados()).toMatchObject({
    bloqueados: [{ userId: bea.id, username: 'beatriz' }],
    total: 1,
  });
  expect(await state().desbloquear(bea.id)).toBe(true);
  expect(await people.blocksService.ponerOculto(true)).toBe(true);
  expect(await people.blocksService.estoyOculto()).toBe(true);

  expect(await state().removeContact(state().contacts[0]?.id ?? '')).toBe(true);
  await state().loadContacts();
  expect(state().contacts).toEqual([]);
  release();
});

it('changes a group at the service and keeps up with what others do to it', async () => {
  const stop = groups().setupSocketListeners();
  await groups().init();
  const { id } = await groups().createGroup({ name: 'Equipo', memberIds: [bea.id] });
  await groups().selectGroup(id);
  const members = () => groups().currentGroupMembers.map(({ username }) => username);
  expect(groups().currentGroup).toMatchObject({ name: 'Equipo', description: null });
  expect(members()).toEqual(['beatriz', 'ana']);
  expect(await people.groupsService.isAdmin(id)).toBe(true);

  await people.groupsService.promoteMemberToAdmin(id, bea.id);
  await as(bea, 'PATCH', `/groups/${id}`, { name: 'Viaje' });
  await vi.waitFor(() => expect(groups().currentGroup?.name).toBe('Viaje'), PATIENCE);
  await as(bea, 'POST', `/groups/${id}/members`, { user_id: carl.id });
  await vi.waitFor(() => expect(members()).toContain('carlos'), PATIENCE);
  await vi.waitFor(() => expect(loadConversations).toHaveBeenCalledTimes(2), PATIENCE);
  await groups().removeMember(id, carl.id);
  expect(members()).not.toContain('carlos');

  const picture = new File([new Uint8Array(10)], 'team.png', { type: 'image/png' });
  const { avatarUrl = '' } = (await people.groupsService.uploadGroupAvatar(id, picture)) as {
    avatarUrl?: string;
  };
  expect(await people.groupsService.getGroup(id)).toMatchObject({ avatar_url: avatarUrl });
  expect(await people.groupsService.deleteGroupAvatar(id)).toMatchObject({ success: true });
  const text = new File(['hello'], 'team.txt', { type: 'text/plain' });
  expect(await people.groupsService.uploadGroupAvatar(id, text)).toMatchObject({ success: false });

  const { group: hers } = await as(bea, 'POST', '/groups', { name: 'Suyo', member_ids: [ana.id] });
  await vi.waitFor(() => expect(groups().groups).toHaveLength(2), PATIENCE);
  await as(bea, 'DELETE', `/groups/${id}`);
  await vi.waitFor(() => expect(groups().currentGroup).toBeNull(), PATIENCE);
  await groups().leaveGroup(hers.id);
  expect(await people.groupsService.isMember(hers.id)).toBe(false);
  expect(groups().groups).toMatchObject([{ id: hers.id }]);
  stop();
});

it('shows the group that was chosen last, and only what events can mean', async () => {
  const stop = groups().setupSocketListeners();
  expect(groups().setupSocketListeners()).toBe(stop);
  const { messagingSocketService: socket } = sockets;
  const hear = <Name extends keyof MessagingEvents>(event: Name, payload: MessagingEvents[Name]) =>
    Reflect.get(socket, 'relay').call(socket, event, payload);

  const first = await groups().createGroup({ name: 'Uno', memberIds: [bea.id, carl.id] });
  const { id } = await groups().createGroup({ name: 'Dos', memberIds: [bea.id] });
  await Promise.all([groups().selectGroup(first.id), groups().selectGroup(id)]);
  expect(groups().currentGroup?.id).toBe(id);
  expect(groups().currentGroupMembers).toHaveLength(2);

  const profile = { user_id: bea.id, username: 'bea' };
  const picture = () =>
    groups().currentGroupMembers.find(({ user_id }) => user_id === bea.id)?.avatar_url;
  hear('user_profile_updated', { ...profile, profile_picture_url: '/avatars/bea' });
  await vi.waitFor(() => expect(picture()).toContain('/avatars/bea'), PATIENCE);
  hear('user_profile_updated', { ...profile, profile_picture_url: null });
  await vi.waitFor(() => expect(picture()).toBeNull(), PATIENCE);

  const before = groups().groups;
  hear('group_deleted', {});
  hear('group_updated', { name: 'Nadie' });
  hear('group_created', { name: 'Sin nada', members: 'everybody' as never });
  hear('member_joined', { group_id: 'nowhere', user_id: bea.id });
  hear('group_call_participant_joined', { group_id: id, active_participants_count: 2 });
  expect(groups().getGroupCallStatus(id)).toBeUndefined();
  hear('group_call_started', { group_id: id, call_session_id: 'call' });
  hear('group_call_participant_joined', { group_id: id, active_participants_count: 2 });
  expect(groups().getGroupCallStatus(id)).toMatchObject({
    call_session_id: 'call',
    active_participants_count: 2,
  });
  hear('group_call_ended', { group_id: id });
  expect(groups().getGroupCallStatus(id)).toBeUndefined();

  // Who was taken out still sees the chat, but no longer belongs to the group.
  hear('member_removed', { group_id: id, user_id: ana.id });
  await vi.waitFor(() => expect(groups().currentGroupMembers).toHaveLength(1), PATIENCE);
  expect(await people.groupsService.isMember(id)).toBe(false);
  expect(groups().groups).toEqual(before);
  stop();
});

it('changes the own picture', async () => {
  const { avatarService, contactsService } = people;
  const shown = async () => (await contactsService.getUserInfo('ana')).avatar;
  const picture = new File([new Uint8Array(10)], 'me.jpg', { type: 'image/jpeg' });
  const { avatarUrl } = await avatarService.uploadAvatar(picture);
  expect(avatarUrl).toMatch(service.origin);
  expect(await shown()).toBe(avatarUrl);
  expect(await avatarService.deleteAvatar()).toEqual({ success: true });
  expect(await shown()).toBeUndefined();
  const letter = new File(['hello'], 'me.txt', { type: 'text/plain' });
  expect(await avatarService.uploadAvatar(letter)).toEqual({
    success: false,
    error: 'Server error: 400',
  });
});

describe('fetching the groups', () => {
  let send: typeof fetch;
  beforeEach(() => {
    send = globalThis.fetch;
  });
  afterEach(() => {
    vi.stubGlobal('fetch', send);
  });

  /** Something happens to the requests for members. */
  function onMembersRequest(happen: () => Promise<void>): void {
    vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
      if (address.endsWith('/members')) await happen();
      return send(address, options);
    });
  }

  it('leaves the members of a group alone when they can not be had', async () => {
    const { id } = await groups().createGroup({ name: 'Club', memberIds: [bea.id] });
    await as(ana, 'PATCH', `/groups/${id}`, { name: 'Club de cine' });
    const { group } = await as(bea, 'POST', '/groups', { name: 'Nuevo', member_ids: [ana.id] });
    onMembersRequest(() => Promise.reject(new Error('Failed to fetch')));
    await groups().loadGroups(true);
    const names = groups().groups.map(({ name }) => name);
    expect(names).toEqual(expect.arrayContaining(['Club de cine', 'Nuevo']));
    expect(await people.groupsService.isAdmin(id)).toBe(true);

    vi.stubGlobal('fetch', send);
    await groups().loadGroups(true);
    expect(await people.groupsService.isMember(group.id)).toBe(true);
  });

  it('writes nothing into the database of the next account', async () => {
    // Only the people of a group that isn't here yet are asked for.
    await as(bea, 'POST', '/groups', { name: 'Otro', member_ids: [ana.id] });
    onMembersRequest(() => store.signIn(carl.id));
    await groups().loadGroups(true);
    expect(await people.groupsService.getUserGroupsFromDB()).toEqual([]);
    await store.signIn(ana.id);
    expect(await people.groupsService.getUserGroupsFromDB()).not.toEqual([]);
  });
});
