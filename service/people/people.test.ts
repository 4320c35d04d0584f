import { afterAll, beforeAll, expect, it } from 'vitest';
import { next, startTestService, type TestService, type TestUser, textMessage } from '../testing';

let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana_garcia', { display_name: 'Ana García' });
  ben = await service.signUp('ben', { preferred_language: 'en' });
});
afterAll(() => service.close());

const ask = (user: TestUser, method: string, path: string, body?: unknown) =>
  service.request(method, `/api${path}`, { token: user.token, body });

it('finds people by name, and hidden ones only by their exact name or as a contact', async () => {
  const search = async (viewer: TestUser, query: string) => {
    const { body } = await ask(viewer, 'GET', `/users/search?q=${query}&limit=10&offset=0`);
    expect(body.pagination.total).toBe(body.data.length);
    return body.data.map(({ username }: TestUser) => username);
  };
  expect(await search(ben, 'garc')).toEqual(['ana_garcia']);
  expect(await search(ben, '%25')).toEqual([]);
  expect((await ask(ana, 'PATCH', '/me/privacy', { hidden: true })).body).toEqual({ hidden: true });
  expect(await search(ben, 'garc')).toEqual([]);
  expect(await search(ben, 'ana_garcia')).toEqual(['ana_garcia']);
  const names = ['jo', 'Jo Ann', 'Major', 'Jó'];
  for (const [index, display_name] of names.entries()) {
    await service.signUp(`person${index}`, { display_name });
  }
  expect(await search(ben, '@JO')).toEqual(['person0', 'person3', 'person1', 'person2']);
  const added = await ask(ben, 'POST', '/contacts', { userId: ana.id });
  expect(await search(ben, 'garc')).toEqual(['ana_garcia']);

  const again = await ask(ben, 'POST', '/contacts', { userId: ana.id });
  expect(again).toMatchObject({ status: 409, body: { message: expect.any(String) } });
  const list = await ask(ben, 'GET', '/contacts');
  expect(list.body.data).toMatchObject([
    { id: added.body.data.id, user: { id: ana.id, display_name: 'Ana García', isContact: true } },
  ]);
  expect((await ask(ana, 'DELETE', `/contacts/${added.body.data.id}`)).status).toBe(404);
  await ask(ben, 'DELETE', `/contacts/${added.body.data.id}`);
  expect((await ask(ben, 'GET', '/contacts')).body.data).toEqual([]);
  await ask(ana, 'PATCH', '/me/privacy', { hidden: false });
});

it('gives profiles one by one and in batches', async () => {
  const profile = { id: ana.id, username: 'ana_garcia', display_name: 'Ana García' };
  for (const path of [`/users/${ana.username}`, `/users/by-id/${ana.id}`]) {
    expect((await ask(ben, 'GET', path)).body.data).toMatchObject(profile);
  }
  const batch = await ask(ben, 'POST', '/users/batch', { user_ids: [ana.id, 'nobody', 7] });
  expect(batch.body.data).toMatchObject([profile]);
  expect((await ask(ben, 'GET', '/users/nobody')).status).toBe(404);
});

it('keeps blocked people away and tells the own windows', async () => {
  const window = service.connect('/', ana.token);
  await next(window, 'connect');
  const blocked = next(window, 'user_blocked');
  await ask(ana, 'POST', '/blocks', { user_id: ben.id });
  expect(await blocked).toEqual({ user_id: ben.id });
  expect((await ask(ana, 'GET', '/blocks?page=1')).body).toMatchObject({
    blocked: [{ user_id: ben.id, username: 'ben' }],
    page: 1,
    total: 1,
  });
  await ask(ana, 'DELETE', `/blocks/${ben.id}`);
  expect((await ask(ana, 'GET', '/blocks?page=1')).body.total).toBe(0);
});

it('tells acquaintances who is there, counting every window', async () => {
  const messaging = service.connect('/messaging', ana.token);
  messaging.emit('send_message', textMessage({ receiver_id: ben.id }, 'Hola'));
  await next(messaging, 'message_sent');

  const watcher = service.connect('/', ben.token);
  const [main, call] = [service.connect('/', ana.token), service.connect('/', ana.token)];
  await Promise.all([next(watcher, 'connect'), next(main, 'connect'), next(call, 'connect')]);
  const changed = async (change: () => void) => {
    const update = next(watcher, 'user_status_changed');
    change();
    const { user_id, is_online, active } = await update;
    return { user_id, is_online, active };
  };
  const announce = (active: boolean) => () =>
    main.emit('user_status_update', { isOnline: true, active });
  const ofAna = (is_online: boolean, active: boolean) => ({ user_id: ana.id, is_online, active });

  expect(await changed(announce(true))).toEqual(ofAna(true, true));
  watcher.emit('get_online_users', {});
  expect((await next(watcher, 'online_users_list')).users).toEqual([
    { id: ana.id, user_id: ana.id, username: 'ana_garcia', active: true },
  ]);
  expect(await changed(announce(false))).toEqual(ofAna(true, false));
  // The call window alone keeps her there, and can't tell whether it is in front.
  call.emit('user_status_update', { isOnline: true });
  call.emit('get_online_users', {});
  await next(call, 'online_users_list');
  expect(await changed(() => main.disconnect())).toEqual(ofAna(true, true));
  expect(await changed(() => call.disconnect())).toEqual(ofAna(false, false));

  const presence = await ask(ben, 'GET', '/users/presence/bulk?usernames=ana_garcia,nobody');
  expect(presence.body.data.presence).toEqual({
    ana_garcia: { isOnline: false, lastSeen: expect.any(String) },
  });
});

it('shows new acquaintances to each other', async () => {
  const [one, two] = [await service.signUp('one'), await service.signUp('two')];
  const windows = [];
  for (const { token } of [one, two]) {
    const window = service.connect('/', token);
    windows.push(window);
    await next(window, 'connect');
    window.emit('user_status_update', { isOnline: true });
    window.emit('get_online_users', {});
    await next(window, 'online_users_list');
  }
  const seen = windows.map((window) => next(window, 'user_status_changed'));
  const messaging = service.connect('/messaging', one.token);
  messaging.emit('send_message', textMessage({ receiver_id: two.id }, 'Hola'));
  expect(await Promise.all(seen)).toMatchObject([
    { user_id: two.id, is_online: true },
    { user_id: one.id, is_online: true },
  ]);
});

it('says what went wrong in the person’s language', async () => {
  const refusal = async (token: string) =>
    (await service.request('POST', '/api/contacts', { token, body: { userId: 'nobody' } })).body;
  expect((await refusal(ben.token)).message).toBe('That person does not exist.');
  const fritz = await service.signUp('fritz', { preferred_language: 'de' });
  expect((await refusal(fritz.token)).message).toBe('Diese Person gibt es nicht.');
  const login = { body: { email: 'no@example.org' }, headers: { 'Accept-Language': 'fr-CH, en' } };
  const { body } = await service.request('POST', '/api/auth/login', login);
  expect(body.message).toBe("L'adresse e-mail ou le mot de passe est incorrect.");
});

it('keeps a picture, shows it to image elements and announces it', async () => {
  const watcher = service.connect('/messaging', ana.token);
  await next(watcher, 'connect');
  const announced = next(watcher, 'user_profile_updated');
  const upload = (type: string) => {
    const form = new FormData();
    form.set('avatar', new File([new Uint8Array([1, 2, 3])], 'avatar.jpg', { type }));
    return ask(ana, 'POST', '/users/profile/avatar', form);
  };
  expect((await upload('text/html')).body.error).toBe('INVALID_FILE_TYPE');
  const { profilePictureUrl } = (await upload('image/jpeg')).body;
  expect(await announced).toMatchObject({
    user_id: ana.id,
    profile_picture_url: profilePictureUrl,
  });
  expect(profilePictureUrl.startsWith(service.origin)).toBe(true);
  const path = new URL(profilePictureUrl).pathname;
  const picture = await service.request('GET', path);
  expect(picture.headers.get('Content-Type')).toBe('image/jpeg');
  expect([...picture.body]).toEqual([1, 2, 3]);
  await ask(ana, 'DELETE', '/users/profile/avatar');
  expect((await service.request('GET', path)).status).toBe(404);
});
