import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestService, type TestUser } from '../testing';

const fake = createFakeRooms();
let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  service = await startTestService({ mediaRooms: fake.rooms });
  ana = await service.signUp('ana', { display_name: 'Ana García', preferred_language: 'es' });
  ben = await service.signUp('ben', { display_name: 'Ben Lee', preferred_language: 'en' });
});
afterAll(() => service.close());

const ask = (user: TestUser, method: string, path: string, body?: unknown) =>
  service.request(method, `/api/calls${path}`, { token: user.token, body });

async function connect(user: TestUser) {
  const window = service.connect('/', user.token);
  await next(window, 'connect');
  return window;
}

/** Ana calls Ben; the answer to her, with the id at hand. */
async function call(more: Record<string, unknown> = {}) {
  const { status, body } = await ask(ana, 'POST', '/initiate', {
    callee_id: ben.id,
    caller_language: 'es',
    callee_language: 'en',
    translation_enabled: true,
    ...more,
  });
  expect(status).toBe(200);
  return { id: body.call_session.id as string, room: body.room_name as string, body };
}

const accept = (user: TestUser, id: string) =>
  ask(user, 'POST', '/accept', { call_session_id: id });
const hangUp = (user: TestUser, id: string, reason?: string) =>
  ask(user, 'POST', '/end', { call_session_id: id, reason });
const statusOf = async (id: string) => (await ask(ana, 'GET', `/status/${id}`)).body.call.status;

it('rings, is answered on one of several devices, and ends for both', async () => {
  const laptop = await service.signInAgain(ben);
  const [anas, bens, laptops] = [await connect(ana), await connect(ben), await connect(laptop)];

  const incoming = [next(bens, 'incoming_call'), next(laptops, 'incoming_call')];
  const { id, room, body } = await call();
  expect(body).toMatchObject({ callee_name: 'Ben Lee', translation_enabled: true });
  const record = {
    call_session_id: id,
    caller_id: ana.id,
    caller_username: 'Ana García',
    caller_language: 'es',
    callee_language: 'en',
    room_name: room,
    translation_enabled: true,
    video_enabled: false,
  };
  expect(await Promise.all(incoming)).toEqual([record, record]);
  // A window that opens only now learns of it, too.
  expect((await ask(ben, 'GET', '/ringing')).body).toMatchObject({ ringing: true, call: record });
  expect((await ask(ana, 'GET', '/ringing')).body).toEqual({ ringing: false });

  const answers = [anas, bens, laptops].map((window) => next(window, 'call_answered'));
  const accepted = await accept(ben, id);
  expect(accepted.body).toMatchObject({
    success: true,
    callee_token: `${room}:${ben.id}:en`,
    livekit_url: service.origin.replace('https', 'wss'),
  });
  const [toCaller, ...toCallee] = await Promise.all(answers);
  expect(toCaller).toMatchObject({ call_session_id: id, caller_token: `${room}:${ana.id}:es` });
  for (const answer of toCallee) expect(answer).not.toHaveProperty('caller_token');
  // The same device may have lost the answer; another one comes too late, and may not decline.
  expect((await accept(ben, id)).body).toEqual(accepted.body);
  expect(await accept(laptop, id)).toMatchObject({ status: 409, body: { error: 'call_taken' } });
  await ask(laptop, 'POST', '/reject', { call_session_id: id });
  expect((await ask(ana, 'GET', `/status/${id}`)).body.call).toEqual({
    ...toCaller,
    id,
    status: 'active',
  });

  const ready = next(bens, 'translation_bot_ready');
  fake.enter(room, ana.id, ben.id);
  expect(await ready).toEqual({ call_session_id: id });
  const lines = [next(anas, 'translation_text'), next(bens, 'translation_text')];
  const timestamp = new Date().toISOString();
  const words = { speaker: ana.id, language: 'es', text: 'Hola', translations: { en: 'Hello' } };
  fake.say(room, { ...words, timestamp });
  const line = { call_session_id: id, source_user: ana.id, source_language: 'es', language: 'en' };
  expect(await Promise.all(lines)).toEqual([
    { ...line, text: 'Hola', timestamp },
    { ...line, text: 'Hello', timestamp },
  ]);
  const speaking = next(bens, 'remote_user_speaking');
  anas.emit('user_speaking', { call_session_id: id, is_speaking: true });
  expect(await speaking).toEqual({ call_session_id: id, is_speaking: true });

  const ends = [anas, bens, laptops].map((window) => next(window, 'call_ended'));
  // Only the service itself may say that somebody's time is used up.
  await hangUp(ben, id, 'timeout');
  const ended = { call_session_id: id, reason: 'ended', ended_by_username: 'Ben Lee' };
  expect(await Promise.all(ends)).toEqual([ended, ended, ended]);
  expect(fake.isOpen(room)).toBe(false);
  expect(await statusOf(id)).toBe('ended');
});

it('is entered and ended only by the device that has it, of all that the person has', async () => {
  const [phone, laptop] = [await service.signInAgain(ana), await service.signInAgain(ben)];
  const first = await call();
  const heard = next(await connect(phone), 'call_answered');
  await hangUp(phone, first.id);
  await accept(ben, first.id);
  expect(await heard).toMatchObject({ call_session_id: first.id });
  expect(await heard).not.toHaveProperty('caller_token');
  const asked = await ask(phone, 'GET', `/status/${first.id}`);
  expect(asked.body.call).not.toHaveProperty('caller_token');
  for (const other of [phone, laptop]) await hangUp(other, first.id);
  expect(await statusOf(first.id)).toBe('active');
  await hangUp(ben, first.id);
  expect(await statusOf(first.id)).toBe('ended');

  // Nobody has answered this one.
  const second = await call();
  await hangUp(laptop, second.id);
  expect(await statusOf(second.id)).toBe('ended');
});

it('lets nobody ring who is blocked or calls already, and no stranger touch a call', async () => {
  const { id } = await call();
  const again = await ask(ana, 'POST', '/initiate', { callee_id: ben.id });
  expect(again.body.error).toContain('already have an active call');
  const eva = await service.signUp('eva');
  expect((await accept(eva, id)).status).toBe(404);
  expect((await ask(eva, 'GET', `/status/${id}`)).status).toBe(404);
  await hangUp(eva, id);
  // Ana's call only rings for Ben: he keeps it when he clears his own.
  await ask(ben, 'POST', '/end-active', {});
  expect(await statusOf(id)).toBe('ringing');
  await ask(ana, 'POST', '/end-active', {});
  expect(await statusOf(id)).toBe('ended');

  await service.request('POST', '/api/blocks', { token: ben.token, body: { user_id: ana.id } });
  const refused = await ask(ana, 'POST', '/initiate', { callee_id: ben.id });
  expect(refused).toMatchObject({ status: 403, body: { error: 'CALL_NOT_ALLOWED' } });
  await service.request('DELETE', `/api/blocks/${ana.id}`, { token: ben.token });
});

it('says in which languages a call is held, and translates only between two', async () => {
  const { body } = await call({ callee_language_override: 'tlh' });
  expect(body).toMatchObject({
    callee_language: 'en',
    language_notice: 'callee_language_override_unsupported',
  });
  await hangUp(ana, body.call_session.id);
  const same = await call({ callee_language_override: 'es' });
  expect(same.body).toMatchObject({ callee_language: 'es', translation_enabled: false });
  await hangUp(ana, same.id);
});

describe('a call that nobody ends', () => {
  const withLimits = async (limits: { ringLimitMs?: number; absenceLimitMs?: number }) => {
    const other = await startTestService({ mediaRooms: fake.rooms, ...limits });
    const [carla, dan] = [await other.signUp('carla'), await other.signUp('dan')];
    const window = other.connect('/', carla.token);
    await next(window, 'connect');
    const ended = next(window, 'call_ended');
    const post = (user: TestUser, path: string, body: unknown) =>
      other.request('POST', `/api/calls${path}`, { token: user.token, body });
    const { body } = await post(carla, '/initiate', { callee_id: dan.id });
    return {
      other,
      carla,
      dan,
      post,
      window,
      ended,
      id: body.call_session.id,
      room: body.room_name,
    };
  };

  it('stops ringing, and is found as missed', async () => {
    const { other, ended, dan } = await withLimits({ ringLimitMs: 50 });
    expect(await ended).toMatchObject({ reason: 'no_answer', ended_by_username: '' });
    const missed = await other.request('GET', '/api/calls/history?status=missed', {
      token: dan.token,
    });
    expect(missed.body.calls).toMatchObject([{ outgoing: false, answered_at: null }]);
    await other.close();
  });

  it('does not go on ringing for a caller who is gone', async () => {
    const { other, dan, window } = await withLimits({ absenceLimitMs: 50 });
    const called = other.connect('/', dan.token);
    await next(called, 'connect');
    const ended = next(called, 'call_ended');
    window.disconnect();
    expect(await ended).toMatchObject({ ended_by_username: 'carla' });
    await other.close();
  });

  it('waits only a while for who does not come, or is gone', async () => {
    const first = await withLimits({ absenceLimitMs: 50 });
    await first.post(first.dan, '/accept', { call_session_id: first.id });
    fake.enter(first.room, first.dan.id);
    expect(await first.ended).toMatchObject({ ended_by_username: 'carla' });
    await first.other.close();

    const { other, carla, dan, post, ended, id, room } = await withLimits({});
    await post(dan, '/accept', { call_session_id: id });
    fake.enter(room, carla.id, dan.id);
    fake.leave(room, carla.id);
    fake.enter(room, carla.id);
    fake.leave(room, dan.id);
    expect(await ended).toMatchObject({ reason: 'left', ended_by_username: 'dan' });
    await other.close();
  });

  it.each([
    ['the device is signed out', 'session_closed'],
    ['the service goes', 'drain_timeout'],
  ])('ends when %s', async (_, reason) => {
    const { other, carla, dan, post, ended, id, room } = await withLimits({});
    await post(dan, '/accept', { call_session_id: id });
    fake.enter(room, carla.id, dan.id);
    if (reason === 'drain_timeout') await other.restart();
    else await other.request('POST', '/api/auth/logout', { token: carla.token });
    expect(await ended).toMatchObject({ call_session_id: id, reason });
    expect(fake.isOpen(room)).toBe(false);
    await other.close();
  });
});

it('shows the history page by page, as each of the two sees it', async () => {
  const eva = await service.signUp('eva2', { display_name: 'Eva' });
  const start = async (more = {}) => {
    const body = { callee_id: eva.id, ...more };
    return (await ask(ana, 'POST', '/initiate', body)).body.call_session.id as string;
  };
  const answered = await start({ video_enabled: true });
  await accept(eva, answered);
  await hangUp(ana, answered);
  const rejected = await start();
  await ask(eva, 'POST', '/reject', { call_session_id: rejected, reason: 'rejected' });
  const cancelled = await start();
  await hangUp(ana, cancelled);

  const page = async (query: string) => (await ask(eva, 'GET', `/history?${query}`)).body;
  const first = await page('limit=2');
  expect(first.calls.map(({ id }: { id: string }) => id)).toEqual([cancelled, rejected]);
  const second = await page(`limit=2&cursor=${first.next_cursor}`);
  expect(second).toMatchObject({
    calls: [
      {
        id: answered,
        type: 'video',
        status: 'ended',
        outgoing: false,
        created_by: { id: ana.id, name: 'Ana García' },
        with: { id: eva.id, name: 'Eva' },
        answered_at: expect.any(String),
      },
    ],
    next_cursor: '',
  });
  expect((await page('status=missed')).calls).toMatchObject([{ id: cancelled }]);
  expect((await page('type=video')).calls).toMatchObject([{ id: answered }]);
  expect((await page(`to=${Date.parse(second.calls[0].created_at) - 1}`)).calls).toEqual([]);
});
