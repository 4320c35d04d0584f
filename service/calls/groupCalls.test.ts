import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestService, type TestUser } from '../testing';

const MISSED = '&status=missed';
const fake = createFakeRooms();
let service: TestService;
let ana: TestUser;
let ben: TestUser;
let eva: TestUser;
let dan: TestUser;
let leo: TestUser;
let groupId: string;
beforeAll(async () => {
  service = await startTestService({ mediaRooms: fake.rooms });
  ana = await service.signUp('ana', { display_name: 'Ana García', preferred_language: 'es' });
  ben = await service.signUp('ben', { preferred_language: 'en' });
  eva = await service.signUp('eva');
  dan = await service.signUp('dan');
  leo = await service.signUp('leo');
  const body = { name: 'Viaje', member_ids: [ben.id, eva.id, dan.id, leo.id] };
  groupId = (await service.request('POST', '/api/groups', { token: ana.token, body })).body.group
    .id;
});
afterAll(() => service.close());

const ask = (user: TestUser, method: string, path: string, body?: unknown) =>
  service.request(method, `/api${path}`, { token: user.token, body });
const join = async (user: TestUser) =>
  (await ask(user, 'POST', '/calls/group/join', { group_id: groupId, translation_enabled: true }))
    .body;
const leave = async (user: TestUser, id: string) =>
  (await ask(user, 'POST', '/calls/group/leave', { call_session_id: id })).body;

async function open(user: TestUser) {
  const socket = service.connect('/messaging', user.token);
  await next(socket, 'last_read_sync');
  return socket;
}

it('invites the group, lets its members come and go, and ends with who started it', async () => {
  const [anas, bens] = [await open(ana), await open(ben)];
  const invited = next(bens, 'group_call_started');
  const first = await join(ana);
  const { id } = first.call_session;
  expect(first).toMatchObject({ is_new_call: true, active_participants: [] });
  expect(await invited).toMatchObject({
    group_id: groupId,
    call_session_id: id,
    started_by_user_id: ana.id,
    started_by_username: 'Ana García',
  });

  const joined = next(anas, 'group_call_participant_joined');
  const answer = await join(ben);
  expect(answer).toMatchObject({
    call_session: { id },
    is_new_call: false,
    active_participants: [
      { odoo_id: ana.id, odoo_username: 'Ana García', preferredLanguage: 'es' },
    ],
  });
  expect(await joined).toMatchObject({ call_session_id: id, user_id: ben.id, username: 'ben' });
  // The call window joins once more, and gets its own way in.
  expect((await join(ana)).caller_token).toBe(`${answer.room_name}:${ana.id}:es`);
  await join(eva);
  fake.enter(answer.room_name, ana.id, ben.id, eva.id);

  const left = next(anas, 'group_call_participant_left');
  expect(await leave(ben, id)).toEqual({ call_ended: false, active_participants_count: 2 });
  expect(await left).toMatchObject({ group_id: groupId, user_id: ben.id });
  const removed = next(anas, 'group_call_participant_left');
  await ask(ana, 'DELETE', `/groups/${groupId}/members/${eva.id}`);
  expect(await removed).toMatchObject({ user_id: eva.id });
  expect(fake.people(answer.room_name)).toEqual([ana.id]);
  expect((await ask(eva, 'POST', '/calls/group/join', { group_id: groupId })).status).toBe(404);

  const ended = next(bens, 'group_call_ended');
  expect((await leave(ana, id)).call_ended).toBe(true);
  expect(await ended).toMatchObject({ group_id: groupId, call_session_id: id });
  const history = await ask(ben, 'GET', '/calls/history');
  expect(history.body.calls).toMatchObject([{ id, is_group: true, group_id: groupId }]);
  expect(history.body.calls[0].participants).toHaveLength(3);
});

it('goes on without who began it and is taken out of the group, who only hears of its end', async () => {
  const members = { name: 'Three', member_ids: [ben.id, eva.id, dan.id] };
  const { group } = (await ask(ana, 'POST', '/groups', members)).body;
  const call = { group_id: group.id };
  const heard: string[] = [];
  (await open(dan)).onAny((event) => event.startsWith('group_call') && heard.push(event));
  const { call_session, room_name } = (await ask(dan, 'POST', '/calls/group/join', call)).body;
  for (const user of [ben, eva]) await ask(user, 'POST', '/calls/group/join', call);
  fake.enter(room_name, dan.id, ben.id, eva.id);
  const hasJoined = (event: string) => event === 'group_call_participant_joined';
  await expect.poll(() => heard.filter(hasJoined)).toHaveLength(2);
  const before = [...heard];
  await ask(ana, 'DELETE', `/groups/${group.id}/members/${dan.id}`);
  expect(fake.people(room_name)).toEqual([ben.id, eva.id]);
  await leave(ben, call_session.id);
  await leave(eva, call_session.id);
  await expect.poll(() => heard.slice(before.length)).toEqual(['group_call_ended']);
});

it('rings at nobody who has blocked the only other one of the group', async () => {
  const { group } = (await ask(dan, 'POST', '/groups', { name: 'Two', member_ids: [leo.id] })).body;
  await ask(leo, 'POST', '/blocks', { user_id: dan.id });
  const heard: string[] = [];
  const leos = await open(leo);
  leos.onAny((event) => heard.push(event));
  const call = async (user: TestUser) => {
    const { call_session } = (await ask(user, 'POST', '/calls/group/join', { group_id: group.id }))
      .body;
    await leave(user, call_session.id);
  };
  await call(dan);
  const { calls } = (await ask(leo, 'GET', `/calls/history?limit=10${MISSED}`)).body;
  expect(calls.map((one: { group_id: string }) => one.group_id)).not.toContain(group.id);
  const rings = next(await open(dan), 'group_call_started');
  await call(leo);
  await rings;
  await expect.poll(() => heard).toEqual(['group_call_started', 'group_call_ended']);
  await ask(leo, 'DELETE', `/blocks/${dan.id}`);
});

it('translates for who only answers when the call was started so, and otherwise for who asks', async () => {
  const enter = async (user: TestUser, translation_enabled: boolean) => {
    const body = { group_id: groupId, translation_enabled };
    return (await ask(user, 'POST', '/calls/group/join', body)).body;
  };
  for (const [starts, answers, isTranslated] of [
    [true, false, true],
    [false, true, true],
    [false, false, false],
  ] as const) {
    const { call_session: call } = await enter(ana, starts);
    expect((await enter(ben, answers)).translation_enabled).toBe(isTranslated);
    await leave(ana, call.id);
  }
});

it('stops ringing at all devices of who declines, and goes on for the others', async () => {
  const bens = await open(ben);
  const { id } = (await join(ana)).call_session;
  const declined = next(bens, 'group_call_participant_left');
  expect(await leave(ben, id)).toEqual({ call_ended: false, active_participants_count: 0 });
  expect(await declined).toMatchObject({ group_id: groupId, call_session_id: id, user_id: ben.id });
  expect((await leave(ana, id)).call_ended).toBe(true);
});

it('stands in the list of who missed it, and of who declined it', async () => {
  const { id } = (await join(ana)).call_session;
  await leave(leo, id);
  await join(dan);
  await leave(ana, id);
  const listed = async (user: TestUser, status = '') =>
    (await ask(user, 'GET', `/calls/history?limit=1${status}`)).body.calls[0];
  const entry = { id, outgoing: false, participants: [{ id: ana.id }, { id: dan.id }] };
  const unanswered = { ...entry, answered_at: null };
  expect(await listed(ben)).toMatchObject({ ...unanswered, status: 'ended' });
  expect(await listed(ben, MISSED)).toMatchObject({ id });
  expect(await listed(leo)).toMatchObject({ ...unanswered, status: 'rejected' });
  expect((await listed(leo, MISSED))?.id).not.toBe(id);
  expect(await listed(dan)).toMatchObject({ ...entry, answered_at: expect.any(String) });
  expect((await listed(dan, MISSED))?.id).not.toBe(id);
});

it('rings for who comes within its first minute, but not for who has declined or joined it', async () => {
  const { id } = (await join(ana)).call_session;
  await leave(leo, id);
  const late = service.connect('/messaging', ben.token);
  expect(await next(late, 'group_call_started')).toMatchObject({
    group_id: groupId,
    call_session_id: id,
    started_by_user_id: ana.id,
    started_by_username: 'Ana García',
  });
  for (const { token } of [ana, leo]) {
    const socket = service.connect('/messaging', token);
    const heard = vi.fn();
    socket.on('group_call_started', heard);
    await next(socket, 'last_read_sync');
    // Whatever was said before it has arrived by the time of this answer.
    socket.emit('app_state_change', { state: 'foreground' });
    await next(socket, 'app_state_confirmed');
    expect(heard).not.toHaveBeenCalled();
  }
  await leave(ana, id);
});

it('lasts since the first time that somebody else came', async () => {
  const { id } = (await join(ana)).call_session;
  const answeredAt = async () =>
    (await ask(ana, 'GET', '/calls/history')).body.calls[0].answered_at as string;
  await join(ben);
  const first = await answeredAt();
  await leave(ben, id);
  await vi.waitFor(() => expect(new Date().toISOString()).not.toBe(first));
  await join(ben);
  expect(await answeredAt()).toBe(first);
  await leave(ana, id);
});

describe('somebody with two devices', () => {
  let laptop: TestUser;
  const refused = { status: 409, body: { error: 'already have an active call' } };
  const callBen = (from: TestUser) => ask(from, 'POST', '/calls/initiate', { callee_id: ben.id });
  const endOld = (from: TestUser) => ask(from, 'POST', '/calls/end-active', {});

  beforeAll(async () => {
    laptop = await service.signInAgain(ana);
  });

  it('goes on talking while they call from the other one, and can call once that is dead', async () => {
    const { call_session: call, room_name: room } = (await callBen(ana)).body;
    await ask(ben, 'POST', '/calls/accept', { call_session_id: call.id });
    fake.enter(room, ana.id, ben.id);
    await endOld(laptop);
    expect(await callBen(laptop)).toMatchObject(refused);
    const body = { group_id: groupId };
    expect(await ask(laptop, 'POST', '/calls/group/join', body)).toMatchObject(refused);
    expect(fake.people(room)).toEqual([ana.id, ben.id]);

    fake.leave(room, ana.id);
    await endOld(laptop);
    expect((await callBen(laptop)).status).toBe(200);
    await endOld(laptop);
  });

  it.each([
    [
      'in the call of a group',
      409,
      async () => {
        const { call_session: call, room_name: room } = await join(ana);
        await join(ben);
        fake.enter(room, ana.id, ben.id);
        return () => leave(ana, call.id);
      },
    ],
    [
      'with the assistant',
      409,
      async () => {
        const { call } = (await ask(ana, 'POST', '/ai-calls', { language: 'es' })).body;
        fake.enter(call.room, ana.id);
        return () => ask(ana, 'POST', `/ai-calls/${call.room}/end`);
      },
    ],
    [
      'with nobody, waiting alone for a group',
      200,
      async () => {
        await join(ana);
        return () => endOld(laptop);
      },
    ],
  ])(
    'takes no call with one device while they talk with the other %s: %i',
    async (_, status, talk) => {
      const end = await talk();
      const { call_session: call } = (
        await ask(eva, 'POST', '/calls/initiate', { callee_id: ana.id })
      ).body;
      const accept = (from: TestUser) =>
        ask(from, 'POST', '/calls/accept', { call_session_id: call.id });
      expect((await accept(laptop)).status).toBe(status);
      // Never because of a call that the same device holds.
      if (status === 409) expect((await accept(ana)).status).toBe(200);
      await ask(eva, 'POST', '/calls/end', { call_session_id: call.id });
      await end();
      expect((await callBen(laptop)).status).toBe(200);
      await endOld(laptop);
    },
  );

  it('ends their talk with somebody beside them by answering at the other one only', async () => {
    const answerEva = async (device: TestUser) => {
      const { body } = await ask(eva, 'POST', '/calls/initiate', { callee_id: ana.id });
      const call = { call_session_id: body.call_session.id };
      const { status } = await ask(device, 'POST', '/calls/accept', call);
      return { status, end: () => ask(eva, 'POST', '/calls/end', call) };
    };
    const answerGroup = async (device: TestUser) => {
      const { id } = (await join(ben)).call_session;
      const { status } = await ask(device, 'POST', '/calls/group/join', { group_id: groupId });
      return { status, end: () => leave(ben, id) };
    };
    for (const [answer, device, goesOn] of [
      [answerEva, ana, true],
      [answerEva, laptop, false],
      [answerGroup, laptop, false],
    ] as const) {
      const languages = { participant1_language: 'es', participant2_language: 'ko' };
      const { session } = (await ask(ana, 'POST', '/calls/local-translation', languages)).body;
      fake.enter(session.room_name, `${ana.id}-1`, `${ana.id}-2`);
      const { status, end } = await answer(device);
      expect([status, fake.isOpen(session.room_name)]).toEqual([200, goesOn]);
      await end();
      await endOld(laptop);
    }
  });

  it("takes the call of a group over, and leaves it alone for another group's", async () => {
    const first = await join(ana);
    const { id } = first.call_session;
    await join(ben);
    fake.enter(first.room_name, ana.id, ben.id);
    const created = await ask(ana, 'POST', '/groups', { name: 'Casa', member_ids: [ben.id] });
    const other = { group_id: created.body.group.id };
    await endOld(laptop);
    expect(await ask(laptop, 'POST', '/calls/group/join', other)).toMatchObject(refused);
    expect((await join(laptop)).call_session.id).toBe(id);
    // Nor can they be in both with one device.
    expect(await ask(laptop, 'POST', '/calls/group/join', other)).toMatchObject(refused);
    for (const user of [laptop, ben]) await leave(user, id);
  });
});
