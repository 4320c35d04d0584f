import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestService, type TestUser } from '../testing';

const fake = createFakeRooms();
let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  service = await startTestService({ mediaRooms: fake.rooms, absenceLimitMs: 500 });
  ana = await service.signUp('ana');
  ben = await service.signUp('ben');
});
afterEach(() => Promise.all([ana, ben].map((user) => ask(user, '/calls/end-active', {}))));
afterAll(() => service.close());

const ask = async (user: TestUser, path: string, body: object) =>
  (await service.request('POST', `/api${path}`, { token: user.token, body })).body;

it.each([
  ['the assistant', async () => (await ask(ana, '/ai-calls', { language: 'es' })).call.room],
  [
    'two people at one computer',
    async () => {
      const languages = { participant1_language: 'es', participant2_language: 'ko' };
      return (await ask(ana, '/calls/local-translation', languages)).session.room_name;
    },
  ],
  [
    'a telephone',
    async () => {
      const phone = '+34600111222';
      await ask(ana, '/caller-id/', { phone, channel: 'sms' });
      await ask(ana, '/caller-id/confirm', { phone, code: '123456' });
      const languages = { from_language: 'es', to_language: 'fr' };
      const order = { idempotency_key: 'lost', to: '+33639980001', ...languages };
      return (await ask(ana, '/phone-calls', order)).data.room;
    },
  ],
])('gives a call with %s up that its caller never enters', async (_, call) => {
  const room = await call();
  expect(room).toBeTruthy();
  await expect.poll(() => fake.isOpen(room), { timeout: 20_000 }).toBe(false);
});

it('drops who waits alone for a group and is gone, and who never comes into its room', async () => {
  const { group } = await ask(ana, '/groups', { name: 'Viaje', member_ids: [ben.id] });
  const join = (user: TestUser) => ask(user, '/calls/group/join', { group_id: group.id });
  const bens = service.connect('/messaging', ben.token);
  await next(bens, 'last_read_sync');
  const window = service.connect('/', ana.token);
  await next(window, 'connect');
  const ended = next(bens, 'group_call_ended');
  const { id } = (await join(ana)).call_session;
  window.disconnect();
  expect(await ended).toMatchObject({ call_session_id: id });

  const left = next(bens, 'group_call_participant_left');
  const second = await join(ben);
  fake.enter(second.room_name, ben.id);
  await join(ana);
  expect(await left).toMatchObject({ user_id: ana.id });
});

it('goes on for a group when the line of who began it breaks, until they hang up', async () => {
  const { group } = await ask(ana, '/groups', { name: 'Casa', member_ids: [ben.id] });
  const join = (user: TestUser) => ask(user, '/calls/group/join', { group_id: group.id });
  const bens = service.connect('/messaging', ben.token);
  await next(bens, 'last_read_sync');
  const { call_session: call, room_name: room } = await join(ana);
  await join(ben);
  fake.enter(room, ana.id, ben.id);
  const left = next(bens, 'group_call_participant_left');
  fake.leave(room, ana.id);
  expect(await left).toMatchObject({ user_id: ana.id });
  expect(fake.people(room)).toEqual([ben.id]);

  const ended = next(bens, 'group_call_ended');
  expect((await join(ana)).call_session.id).toBe(call.id);
  fake.enter(room, ana.id);
  await ask(ana, '/calls/group/leave', { call_session_id: call.id });
  expect(await ended).toMatchObject({ call_session_id: call.id });
});
