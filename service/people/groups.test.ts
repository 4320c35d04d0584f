import { afterAll, beforeAll, expect, it } from 'vitest';
import { next, startTestService, type TestService, type TestUser, textMessage } from '../testing';

let service: TestService;
let ana: TestUser;
let ben: TestUser;
let eva: TestUser;
beforeAll(async () => {
  service = await startTestService();
  ana = await service.signUp('ana');
  ben = await service.signUp('ben');
  eva = await service.signUp('eva');
});
afterAll(() => service.close());

const ask = (user: TestUser, method: string, path: string, body?: unknown) =>
  service.request(method, `/api/groups${path}`, { token: user.token, body });

async function makeGroup(...members: TestUser[]): Promise<string> {
  const body = { name: 'Viaje', description: null, member_ids: members.map(({ id }) => id) };
  return (await ask(ana, 'POST', '', body)).body.group.id;
}

async function open(user: TestUser) {
  const socket = service.connect('/messaging', user.token);
  await next(socket, 'last_read_sync');
  return socket;
}

it('is made, changed and left under the eyes of its members', async () => {
  const window = await open(ben);
  const created = next(window, 'group_created');
  const id = await makeGroup(ben);
  expect(await created).toMatchObject({
    id,
    name: 'Viaje',
    created_by: ana.id,
    members: [
      { user_id: ana.id, role: 'admin' },
      { user_id: ben.id, role: 'member' },
    ],
  });

  const updated = next(window, 'group_updated');
  await ask(ana, 'PATCH', `/${id}`, { name: 'Viaje a Lisboa', description: 'Trenes' });
  expect(await updated).toMatchObject({ group_id: id, name: 'Viaje a Lisboa' });
  const picture = { avatar_url: null };
  expect((await ask(ana, 'PATCH', `/${id}`, picture)).body.group.description).toBe('Trenes');
  const name = { name: 'Viaje a Lisboa' };
  expect((await ask(ana, 'PATCH', `/${id}`, name)).body.group.description).toBeNull();

  const joined = next(window, 'member_joined');
  const { member } = (await ask(ana, 'POST', `/${id}/members`, { user_id: eva.id })).body;
  expect(member).toMatchObject({ group_id: id, user_id: eva.id, username: 'eva', role: 'member' });
  expect(await joined).toEqual({ group_id: id, user_id: eva.id, username: 'eva' });

  const left = next(window, 'member_left');
  await ask(eva, 'DELETE', `/${id}/leave`);
  expect(await left).toMatchObject({ group_id: id, user_id: eva.id });
  expect((await ask(eva, 'GET', '')).body.groups).toEqual([]);

  const deleted = next(window, 'group_deleted');
  await ask(ana, 'DELETE', `/${id}`);
  expect(await deleted).toEqual({ group_id: id });
  expect((await ask(ben, 'GET', '')).body.groups).toEqual([]);
});

it('takes in nobody whom its maker may not reach, and keeps no endless texts', async () => {
  const block = (method: string, path: string, body?: object) =>
    service.request(method, `/api/blocks${path}`, { token: eva.token, body });
  await block('POST', '', { user_id: ana.id });
  const id = await makeGroup(ben, eva);
  const { members } = (await ask(ana, 'GET', `/${id}/members`)).body;
  expect(members.map(({ username }: TestUser) => username)).toEqual(['ana', 'ben']);
  /** Without the headers, which tell the time. */
  const add = async (userId: string) => {
    const { status, body } = await ask(ana, 'POST', `/${id}/members`, { user_id: userId });
    return { status, body };
  };
  // Nothing tells of the blocking.
  expect(await add(eva.id)).toEqual(await add('nobody'));
  await block('DELETE', `/${ana.id}`);
  expect((await add(eva.id)).status).toBe(200);
  await block('POST', '', { user_id: ana.id });
  expect(await add(eva.id)).toEqual(await add(ben.id));
  await block('DELETE', `/${ana.id}`);

  const endless = { name: 'N'.repeat(99), description: 'd'.repeat(999) };
  const made = [await ask(ana, 'POST', '', endless), await ask(ana, 'PATCH', `/${id}`, endless)];
  for (const { body } of made) {
    expect(body.group).toMatchObject({ name: 'N'.repeat(50), description: 'd'.repeat(200) });
  }
});

it('obeys its administrators only, and is invisible to strangers', async () => {
  const id = await makeGroup(ben);
  const attempts = [
    ['PATCH', `/${id}`, { name: 'Mío' }],
    ['DELETE', `/${id}`],
    ['POST', `/${id}/members`, { user_id: eva.id }],
    ['PATCH', `/${id}/members/${ben.id}`, { role: 'admin' }],
    ['DELETE', `/${id}/members/${ana.id}`],
  ] as const;
  for (const [method, path, body] of attempts) {
    expect((await ask(ben, method, path, body)).status).toBe(403);
    expect((await ask(eva, method, path, body)).status).toBe(404);
  }
  expect((await ask(eva, 'GET', `/${id}/members`)).status).toBe(404);
  const promoted = await ask(ana, 'PATCH', `/${id}/members/${ben.id}`, { role: 'admin' });
  expect(promoted.body.member.role).toBe('admin');
  expect((await ask(ben, 'PATCH', `/${id}`, { name: 'Nuestro' })).status).toBe(200);
});

it('shows on the other devices of who makes it, and is never without an administrator', async () => {
  const laptop = await open(await service.signInAgain(ana));
  const heir = await open(ben);
  const [onLaptop, atHeir] = [next(laptop, 'group_created'), next(heir, 'group_created')];
  const id = await makeGroup(ben, eva);
  // A group that names its maker is taken for one that this device made itself.
  expect(await onLaptop).toMatchObject({ id, name: 'Viaje' });
  expect(await onLaptop).not.toHaveProperty('created_by');

  await atHeir;
  const inherited = next(heir, 'group_created');
  await ask(ana, 'DELETE', `/${id}/leave`);
  const { members } = await inherited;
  const admins = members.filter(({ role }: { role: string }) => role === 'admin');
  expect(admins).toMatchObject([{ user_id: ben.id }]);
});

it('shuts out whoever has left', async () => {
  const id = await makeGroup(ben);
  const say = async (user: TestUser, text: string) => {
    const socket = await open(user);
    const message = textMessage({ group_id: id }, text);
    socket.emit('send_message', message);
    await next(socket, 'group_message_sent');
    return message.id;
  };
  const edit = (user: TestUser, messageId: string) =>
    service.request('PATCH', `/api/messages/${messageId}`, {
      token: user.token,
      body: { content: 'Cambiado' },
    });
  const sync = async (token: string) => {
    const body = { sync_token: token };
    return (await service.request('POST', '/api/sync', { token: ben.token, body })).body;
  };
  const [fromAna, fromBen] = [await say(ana, 'De Ana'), await say(ben, 'De Ben')];
  const reader = await open(ben);
  reader.emit('message_read', { message_id: fromAna });
  await next(reader, 'last_read_update');
  const { sync_token: token } = await sync('*');
  await ask(ben, 'DELETE', `/${id}/leave`);
  expect((await edit(ana, fromAna)).status).toBe(200);
  expect((await edit(ben, fromBen)).status).toBe(404);
  expect((await sync(token)).messages.updated).toEqual([]);
});

it('counts a message as delivered when everyone has it, and tells up to where each one read', async () => {
  const id = await makeGroup(ben, eva);
  const [sender, first, second] = [await open(ana), await open(ben), await open(eva)];
  const message = textMessage({ group_id: id }, 'Hola a todos');
  const arrived = Promise.all([next(first, 'group_message'), next(second, 'group_message')]);
  sender.emit('send_message', message);
  expect((await arrived)[0]).toMatchObject({ ...message, group_name: 'Viaje' });

  for (const [receiver, deliveredToAll] of [
    [first, false],
    [second, true],
  ] as const) {
    const delivered = next(sender, 'group_message_delivered');
    receiver.emit('message_delivered', { message_id: message.id, group_id: id });
    expect(await delivered).toEqual({ message_id: message.id, delivered_to_all: deliveredToAll });
  }
  const read = next(sender, 'last_read_update');
  first.emit('message_read', { message_id: message.id, group_id: id, conversation_type: 'group' });
  expect(await read).toEqual({
    reader_id: ben.id,
    last_reads: { [`group_${id}`]: { [ben.id]: message.sent_at } },
  });
});
