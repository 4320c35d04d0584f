/*
 * Checks synchronisation from the outside, against a running test service. Messages are written
 * over the messaging socket, groups and corrections over HTTP, and then each test compares what
 * the sync call returns. The service and three of its users are shared by the tests and live until
 * the end, so data from one test is still there in the next. Tests that compare exact lists
 * therefore start from a fresh token or sign up users of their own.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import {
  next,
  startTestService,
  type TestAnswer,
  type TestService,
  type TestUser,
  textMessage,
} from '../testing';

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

/**
 * Asks for all resource types. The token '*' starts a full run, any other one asks for the changes
 * since it was given.
 */
async function sync(user: TestUser, token: string, options: object = {}) {
  const body = { sync_token: token, resource_types: ['all'], options };
  return service.request('POST', '/api/sync', { token: user.token, body });
}

async function send(from: TestUser, target: Parameters<typeof textMessage>[0], text: string) {
  const socket = service.connect('/messaging', from.token);
  const message = textMessage(target, text);
  // Starts to listen before anything is emitted, so a quick acknowledgement can't be missed. Once
  // it has arrived the message is stored, and a sync that follows will see it.
  const sent = next(socket, 'group_id' in target ? 'group_message_sent' : 'message_sent');
  socket.emit('send_message', message);
  await sent;
  return { ...message, socket };
}

/** Waits until everything that this connection sent before was handled. */
async function settle({ socket }: Awaited<ReturnType<typeof send>>): Promise<void> {
  // Reading and deleting are not awaited by these tests, so a later event with a known answer
  // stands in for them. It works only on the same connection that sent them.
  socket.emit('app_state_change', { state: 'foreground' });
  await next(socket, 'app_state_confirmed');
}

it('gives everything page by page, and what changed meanwhile with the next run', async () => {
  const groupId = (
    await service.request('POST', '/api/groups', {
      token: ana.token,
      body: { name: 'Viaje', member_ids: [ben.id] },
    })
  ).body.group.id;
  const texts = ['Hola Ben', 'Hola Eva', 'Hola grupo'];
  await send(ana, { receiver_id: ben.id }, 'Hola Ben');
  await send(eva, { receiver_id: ana.id }, 'Hola Eva');
  await send(ben, { group_id: groupId }, 'Hola grupo');

  const pages: TestAnswer['body'][] = [];
  let cursor: string | null = null;
  do {
    // With two direct conversations and one group, a page size of 1 gives three pages. The cursor
    // is null for the first one.
    const { body } = await sync(ana, '*', { pageSize: 1, conversationsCursor: cursor });
    // Sent after the first page was answered, so it is newer than the token that all pages of this
    // run carry.
    if (pages.length === 0) await send(ben, { receiver_id: ana.id }, 'Entre dos páginas');
    pages.push(body);
    cursor = body.has_more ? body.conversations_cursor : null;
  } while (cursor);

  expect(pages).toHaveLength(3);
  expect(pages.every((page) => page.full_sync)).toBe(true);
  const all = (name: string) => pages.flatMap((page) => page[name]);
  const found = all('messages').map(({ text }) => text);
  // Not an exact comparison: the message sent between the pages also shows up here if its
  // conversation is on a later page. The next line makes sure that no message comes twice within
  // the run.
  expect(found).toEqual(expect.arrayContaining(texts));
  expect(new Set(found).size).toBe(found.length);
  const usernames = all('conversations').map(({ username }) => username);
  expect(usernames.sort()).toEqual(['ben', 'eva']);
  expect(all('groups')).toMatchObject([
    {
      id: groupId,
      unread_count: 1,
      settings: { show_member_left: true },
      members: [{ user_id: ana.id }, { user_id: ben.id }],
    },
  ]);

  // The token still stands for the moment of the first page, so the message from in between has to
  // be among the changes, whether or not a page already had it.
  const { body } = await sync(ana, pages.at(-1).sync_token);
  expect(body.full_sync).toBe(false);
  const news = body.messages.new.map(({ text }: { text: string }) => text);
  expect(news).toContain('Entre dos páginas');
});

it('gives the changes since a token: new, marked, corrected and deleted', async () => {
  // New users hide the shared ones, so the exact lists below hold nothing from the test before.
  const [ana, ben] = [await service.signUp('ada'), await service.signUp('bob')];
  const [read, corrected, removed] = [
    await send(ana, { receiver_id: ben.id }, 'Leído'),
    await send(ana, { receiver_id: ben.id }, 'Coregido'),
    await send(ana, { receiver_id: ben.id }, 'Borrado'),
  ];
  // Both tokens are taken after the three messages, which makes those old to both sides; what
  // happens to them from here on counts as an update or a deletion.
  const before = { ana: (await sync(ana, '*')).body, ben: (await sync(ben, '*')).body };
  // The id of a direct conversation doesn't depend on who wrote first, hence the sorting.
  const pair = [ana.id, ben.id].sort().join('_');

  const answer = await send(ben, { receiver_id: ana.id }, 'Respuesta');
  answer.socket.emit('message_read', { message_id: read.id });
  await settle(answer);
  await service.request('PATCH', `/api/messages/${corrected.id}`, {
    token: ana.token,
    body: { content: 'Corregido' },
  });
  removed.socket.emit('delete_message', { message_id: removed.id });
  // Uses the connection that sent the deletion; waiting on another one would prove nothing about
  // it.
  await settle(removed);

  const forAna = (await sync(ana, before.ana.sync_token)).body;
  // Only the reply is new, and it is unread, as its receiver hasn't marked anything. The same
  // message accounts for the unread count of 1 below.
  expect(forAna.messages.new).toMatchObject([
    { id: answer.id, text: 'Respuesta', sender_id: ben.id, read_at: null },
  ]);
  expect(forAna.messages.updated).toContainEqual(
    expect.objectContaining({ id: read.id, read_at: expect.any(Number) }),
  );
  expect(forAna.messages.deleted).toEqual([removed.id]);
  expect(forAna.conversations.updated).toMatchObject([{ id: pair, unread_count: 1 }]);

  const forBen = (await sync(ben, before.ben.sync_token)).body;
  // The receiver already had this message, so the correction arrives as an update with its text
  // and not as a new message.
  expect(forBen.messages.updated).toContainEqual(
    expect.objectContaining({ id: corrected.id, text: 'Corregido' }),
  );
  expect(forBen.messages.deleted).toEqual([removed.id]);
  // Asking again with the token just received gives nothing, so a sync answer doesn't count as a
  // change itself.
  const nothing = (await sync(ben, forBen.sync_token)).body;
  expect(nothing.messages).toEqual({ new: [], updated: [], deleted: [] });
});

it('gives changed groups and those who came and went', async () => {
  const ask = (method: string, path: string, body?: object) =>
    service.request(method, `/api/groups${path}`, { token: ana.token, body });
  const make = async (name: string) =>
    (await ask('POST', '', { name, member_ids: [ben.id] })).body.group.id;
  const [changed, deleted] = [await make('Uno'), await make('Dos')];
  // Taken once both groups exist, so that creating them isn't among the changes.
  const token = (await sync(ben, '*')).body.sync_token;
  await ask('PATCH', `/${changed}`, { name: 'Tres' });
  await ask('POST', `/${changed}/members`, { user_id: eva.id });
  await ask('DELETE', `/${deleted}`);
  const joined = (await sync(ben, token)).body;
  expect(joined.groups).toMatchObject({
    updated: [{ id: changed, name: 'Tres' }],
    deleted: [deleted],
  });
  // The two first members joined before the token and must not be listed again: the arrays have to
  // be equally long, so exactly one entry is allowed.
  expect(joined.group_members.added).toMatchObject([{ group_id: changed, user_id: eva.id }]);

  await ask('DELETE', `/${changed}/members/${ben.id}`);
  await send(eva, { group_id: changed }, 'Sin Ben');
  // Somebody who was removed still learns of it, but gets nothing written in the group afterwards.
  const after = (await sync(ben, joined.sync_token)).body;
  expect(after.group_members.removed).toEqual([{ group_id: changed, user_id: ben.id }]);
  expect(after.messages.new).toEqual([]);
});

// 'another-file.1' is well formed and still refused, because the part before the dot has to be the
// id of the data in use.
it.each(['', 'nonsense', 'another-file.1'])('refuses the token %j', async (token) => {
  expect(await sync(ana, token)).toMatchObject({
    status: 410,
    body: { error: 'SYNC_TOKEN_INVALID' },
  });
});
