/*
 * Tests the telephone requests against a running test service whose media rooms are fake, so that
 * a test decides when somebody enters one. Two users are verified before the first test and shared
 * by those that follow. The order of the tests matters: the history of ana is expected to hold
 * exactly the calls made up to that point. States that change by timer are awaited by polling.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { createFakeRooms } from '../fakeRooms';
import { next, startTestService, type TestService, type TestUser } from '../testing';

const fake = createFakeRooms();
let service: TestService;
let ana: TestUser;
let ben: TestUser;
beforeAll(async () => {
  service = await startTestService({ mediaRooms: fake.rooms });
  ana = await service.signUp('ana');
  ben = await service.signUp('ben');
  for (const user of [ana, ben]) await verify(user);
});
afterAll(() => service.close());

const OWN = '+34600111222';
const ask = (user: TestUser, method: string, path: string, body?: unknown) =>
  service.request(method, `/api${path}`, { token: user.token, body });
/**
 * The last digit picks how the telephone behaves: 1 picks up, 2 is busy, 4 is a wrong number, and
 * 5 rings in vain and calls back.
 */
const call = (user: TestUser, key: string, last = 1) =>
  ask(user, 'POST', '/phone-calls', {
    idempotency_key: key,
    to: `+3363998000${last}`,
    from_language: 'es',
    to_language: 'fr',
  });
const stateOf = async (user: TestUser, room: string) =>
  (await ask(user, 'GET', `/phone-calls/${room}`)).body.data;

/**
 * Several users confirm the same telephone in these tests, so a verified number is not exclusive
 * to one person.
 */
async function verify(user: TestUser) {
  await ask(user, 'POST', '/caller-id/', { phone: OWN, channel: 'sms' });
  return ask(user, 'POST', '/caller-id/confirm', { phone: OWN, code: '123456' });
}

it('lets those call who have shown that a telephone is theirs', async () => {
  const cleo = await service.signUp('cleo');
  expect((await ask(cleo, 'GET', '/phone-calls/setup')).body.data).toMatchObject({
    steps: [{ id: 'phone_code', state: 'todo' }],
    can: { call_phones: false },
  });
  expect((await call(cleo, 'k')).body.error).toBe('caller_id_not_verified');
  const send = (phone: string) => ask(cleo, 'POST', '/caller-id/', { phone, channel: 'call' });
  expect((await send('+33639980001')).body.error).toBe('caller_id_not_offered');
  expect((await send(OWN)).body.data.number).toMatchObject({ state: 'pending', channel: 'call' });
  expect((await send(OWN)).body).toMatchObject({ error: 'code_sent_moments_ago' });
  const confirm = (phone: string, code: string) =>
    ask(cleo, 'POST', '/caller-id/confirm', { phone, code });
  // A wrong code doesn't use up the request: the right one is still accepted afterwards. A number
  // for which no code was requested fails even with the right code.
  expect((await confirm(OWN, '111111')).body.error).toBe('wrong_code');
  expect((await confirm('+34600111223', '123456')).body.error).toBe('number_not_asked');
  expect((await confirm(OWN, '123456')).body.data.number.state).toBe('verified');
  expect((await ask(cleo, 'GET', '/phone-calls/setup')).body.data).toMatchObject({
    can: { call_phones: true },
    numbers: [{ number: OWN, mine: true }],
  });
  // Another number that still waits for its code doesn't take the call away.
  await send('+34600111223');
  expect((await ask(cleo, 'GET', '/caller-id/')).body.data.number.phone).toBe(OWN);
});

it('dials once, however often the same order comes', async () => {
  const { room } = (await call(ana, 'one')).body.data;
  // While the call lives, the same key and content give the same room. Another key would mean a
  // second call, and the same key with another destination is not a repeat.
  expect((await call(ana, 'one')).body.data.room).toBe(room);
  expect((await call(ana, 'two')).body.error).toBe('call_in_progress');
  expect((await call(ana, 'one', 2)).body.error).toBe('idempotency_key_reused');
  // Somebody else's call gets the same answer as a room that doesn't exist.
  expect((await ask(ben, 'GET', `/phone-calls/${room}`)).status).toBe(404);
  expect((await ask(ben, 'POST', `/phone-calls/${room}/hang-up`)).status).toBe(404);
  // The telephone is dialled only once the caller is in the room. It picks up two seconds later,
  // well within the five that the poll allows.
  fake.enter(room, ana.id);
  const talking = {
    status: 'active',
    sides: { you: { state: 'in' }, phone: { state: 'talking' } },
  };
  await expect.poll(() => stateOf(ana, room), { timeout: 5000 }).toMatchObject(talking);
  await ask(ana, 'POST', `/phone-calls/${room}/hang-up`);
  expect(fake.isOpen(room)).toBe(false);
  // Once it is over, the order is a new one.
  const again = (await call(ana, 'one')).body.data;
  expect(again.room).not.toBe(room);
  await ask(ana, 'POST', `/phone-calls/${again.room}/hang-up`);
  const { calls } = (await ask(ana, 'GET', '/calls/history')).body;
  // Only the two calls that were really placed appear: the repeat and the refused orders left no
  // entry.
  expect(calls).toHaveLength(2);
  expect(calls[1]).toMatchObject({ with: { name: '+33639980001' }, outgoing: true });
});

// No telephone is listed under 9, so it ends like the wrong number 4. The refusal ends each call,
// which lets ben place the next one.
it.each([
  [2, 'busy'],
  [4, 'wrong_number'],
  [9, 'wrong_number'],
])('tells why the telephone that ends in %i was not reached', async (last, reason) => {
  const { room } = (await call(ben, `key ${last}`, last)).body.data;
  fake.enter(room, ben.id);
  const missed = { status: 'not_answered', reason, sides: { phone: { state: 'gone' } } };
  await expect.poll(() => stateOf(ben, room), { timeout: 5000 }).toMatchObject(missed);
});

it('has the person called back on their own number, which one device answers', async () => {
  const wanted = { idempotency_key: 'number', country: 'FR', type: 'local' };
  const { id } = (await ask(ana, 'POST', '/phone-numbers', wanted)).body.data;
  // The language is that of another telephone, to which it was forwarded before.
  const settings = { answer_mode: 'app', answer_language: 'de' };
  // The change is sent again until it is accepted, which also waits for the ordered number to
  // become usable.
  const isActive = async () => (await ask(ana, 'PATCH', `/phone-numbers/${id}`, settings)).status;
  await expect.poll(isActive, { timeout: 5000 }).toBe(200);
  const window = service.connect('/', ana.token);
  // Listening starts before the call is placed, so the notice can't be missed.
  const incoming = next(window, 'incoming_call');
  const { room } = (await call(ana, 'back', 5)).body.data;
  // Hanging up early is enough for a call back: it follows the end of the call, whatever ended it.
  await ask(ana, 'POST', `/phone-calls/${room}/hang-up`);
  const { call_session_id, room_name, ...ringing } = await incoming;
  // The expected 'es' shows that the 'de' set on the number is passed over when the call is
  // answered in the app.
  expect(ringing).toMatchObject({
    kind: 'phone_number',
    caller: { phone: '+33639980005' },
    line: { id },
    languages: { caller: 'fr', you: 'es' },
  });
  const accepted = await ask(ana, 'POST', '/calls/accept', { call_session_id });
  expect(accepted.body).toMatchObject({ room_name, translation_enabled: true });
  expect(fake.people(room_name)).toHaveLength(1);
  await ask(ana, 'POST', '/calls/end', { call_session_id });
  expect(fake.isOpen(room_name)).toBe(false);
  const { calls } = (await ask(ana, 'GET', '/calls/history')).body;
  const telephone = { id: '', name: '+33639980005' };
  expect(calls[0]).toMatchObject({ outgoing: false, with: telephone, created_by: { id: '' } });
});
