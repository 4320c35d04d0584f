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
let user: TestUser;
beforeAll(async () => {
  service = await startTestService({ sampleWorld: true });
  user = await service.signUp('ana');
});
afterAll(() => service.close());

const ask = async (method: string, path: string, body?: unknown): Promise<TestAnswer['body']> =>
  (await service.request(method, path, { token: user.token, body })).body;

it('gives a new account people with pictures, a group and an old friendship', async () => {
  const contacts = (await ask('GET', '/api/contacts')).data;
  expect(contacts.length).toBeGreaterThanOrEqual(3);
  for (const contact of contacts) {
    const picture = await service.request(
      'GET',
      new URL(contact.user.profile_picture_url).pathname,
    );
    expect(picture.headers.get('Content-Type')).toBe('image/png');
  }

  const world = await ask('POST', '/api/sync', { sync_token: '*' });
  expect(world.groups).toHaveLength(1);
  expect(world.groups[0].members.length).toBeGreaterThan(2);
  const friend = contacts.find((one: { user: TestUser }) => one.user.username === 'marta_ruiz');
  const pair = [user.id, friend.user.id].sort().join('_');
  const messages = world.messages.filter(
    ({ conversation_id }: { conversation_id: string }) => conversation_id === pair,
  );
  expect(messages.length).toBeGreaterThan(250);
  const times = messages.map(({ sent_at }: { sent_at: number }) => sent_at);
  expect(times).toEqual(times.toSorted((one: number, other: number) => one - other));
  expect(times.at(-1)).toBeLessThan(Date.now());

  const ids = new Set(messages.map(({ id }: { id: string }) => id));
  const replies = messages.filter(({ reply_to_id }: { reply_to_id: string }) => reply_to_id);
  expect(replies.length).toBeGreaterThan(10);
  expect(replies.every(({ reply_to_id }: { reply_to_id: string }) => ids.has(reply_to_id))).toBe(
    true,
  );
  const pictures = messages.filter(({ file_url }: { file_url: string }) => file_url);
  expect(pictures.length).toBeGreaterThan(2);
  const picture = await service.request('GET', pictures[0].file_url, { token: user.token });
  expect(picture.headers.get('Content-Type')).toBe('image/png');
  const unread = world.conversations.find(({ id }: { id: string }) => id === pair).unread_count;
  expect(unread).toBe(1);
});

it('has somebody who answers in her own language, also after a restart', async () => {
  await service.restart();
  const chloe = (await ask('GET', '/api/users/chloe_martin')).data;
  const socket = service.connect('/messaging', user.token);
  await next(socket, 'last_read_sync');
  const message = textMessage({ receiver_id: chloe.id }, 'Hola, ¿cómo estás?');
  const answer = next(socket, 'new_message');
  const marks: string[] = [];
  socket.on('message_status_update', ({ message_id, status }) => {
    if (message_id === message.id) marks.push(status);
  });
  socket.emit('send_message', message);
  expect(await answer).toMatchObject({ sender_id: chloe.id, text: 'Quel plaisir de te lire !' });
  expect(marks).toEqual(['delivered', 'read']);
});

it('takes calls, and has one going on in its group', async () => {
  const chloe = (await ask('GET', '/api/users/chloe_martin')).data;
  const window = service.connect('/', user.token);
  await next(window, 'connect');
  const answered = next(window, 'call_answered');
  const wanted = { callee_id: chloe.id, caller_language: 'es', translation_enabled: true };
  const placed = await ask('POST', '/api/calls/initiate', wanted);
  expect(await answered).toMatchObject({
    call_session_id: placed.call_session.id,
    callee_language: 'fr',
    caller_token: expect.any(String),
  });
  await ask('POST', '/api/calls/end-active', {});

  const [group] = (await ask('GET', '/api/groups')).groups;
  const call = await ask('POST', '/api/calls/group/join', { group_id: group.id });
  const names = call.active_participants.map((one: { odoo_username: string }) => one.odoo_username);
  expect(names).toEqual(['Marta Ruiz', 'Nia Clarke']);
  const leave = { call_session_id: call.call_session.id };
  expect((await ask('POST', '/api/calls/group/leave', leave)).call_ended).toBe(true);
});

it('holds a meeting in which two people talk', async () => {
  const [meeting] = (await ask('GET', '/api/scheduled-meetings')).data.meetings;
  expect(meeting).toMatchObject({ status: 'live', organizer_name: 'Marta Ruiz' });
  const listed = await ask('POST', '/api/sync', { sync_token: '*', resource_types: ['meetings'] });
  expect(listed.meetings).toMatchObject([{ id: meeting.id, state: 'live', unread_count: 0 }]);
  const body = { spoken_language: 'en', listen_language: 'en' };
  const path = `/api/scheduled-meetings/by-code/${meeting.join_code}/join`;
  const { join } = (await ask('POST', path, body)).data;
  const names = join.active_participants.map((one: { display_name: string }) => one.display_name);
  expect(names).toEqual(['Marta Ruiz', 'Chloé Martin']);
});

it('is left out on request', async () => {
  const empty = await startTestService();
  const { token } = await empty.signUp('ana');
  expect((await empty.request('GET', '/api/contacts', { token })).body.data).toEqual([]);
  await empty.close();
});
