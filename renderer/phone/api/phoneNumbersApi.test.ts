/*
 * Exercises the telephone API against a fake HTTP service and spied sockets, checking both what is
 * sent and what comes back. A test puts a reply under its method and path in service.replies,
 * calls the API, and then compares the result or the recorded service.requests. The fake service
 * and the signed-in user are set up afresh before each test, so a test may change either freely.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { markTokenRestored } from '../../core/session';
import { callSocketService, messagingSocketService } from '../../core/sockets';
import { fakeService, signInAs } from '../../core/testing';
import { PhoneNumbersApi as api } from '.';

let service: ReturnType<typeof fakeService>;
const answer = (data: unknown) => ({ body: { data } });
const dataOf = async (result: Promise<unknown>) => ((await result) as { data: unknown }).data;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  service = fakeService();
  markTokenRestored();
  signInAs('ana');
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

// Each row is a status, a body and the failure expected from them. Status 404 wins over the code
// in the body, so number_taken reads as not_found. An unlisted or absent code reads as unknown.
// The delay is taken from the top of the body or from its data, and must be a number: '9' gives
// null. The 3 among the missing fields is dropped.
it.each([
  [404, { error: 'number_taken' }, { error: 'not_found', data: null, retryAfter: null }],
  [418, { error: 'teapot' }, { error: 'unknown', data: null, retryAfter: null }],
  [429, { error: 'rate_limited', retry_after: 9 }, { error: 'rate_limited', retryAfter: 9 }],
  [429, { error: 'wrong_code', data: { retry_after: 7 } }, { error: 'wrong_code', retryAfter: 7 }],
  [429, { retry_after: '9' }, { error: 'unknown', retryAfter: null }],
  [
    422,
    { error: 'requirements_incomplete', data: { fields: ['street', 3, 'city'] } },
    { error: 'requirements_incomplete', data: { fields: ['street', 'city'] } },
  ],
])('reads the refusal %i %j', async (status, body, failure) => {
  service.replies['GET /phone-numbers'] = { status, body };
  expect(await api.listNumbers()).toMatchObject({ ok: false, status, ...failure });
});

it('asks nothing about a number or a call that cannot exist', async () => {
  // The bad values are zero, a fraction, a text in place of a number, a room name of 129
  // characters, one with a path in it, and 2 ** 53, the first integer past the safe range. Status
  // 0 and the empty request list show that they are refused before anything is sent.
  const refused = await Promise.all([
    api.updateNumber(0, {}),
    api.getNumber(1.5),
    api.releaseNumber('12' as never),
    api.hangUpPhoneCall('a'.repeat(129)),
    api.getPhoneCall('../caller-id'),
    api.startPhoneCall({ fromNumberId: 2 ** 53 } as never),
  ]);
  for (const result of refused) expect(result).toMatchObject({ error: 'bad_request', status: 0 });
  expect(service.requests).toEqual([]);
});

it('keeps of a number only what makes sense', async () => {
  // Of the volumes 40, 41 and 12.5 only 40 is kept; the others become null while their numbers
  // stay in the list. The entries with a text id and with null vanish, which leaves three.
  const volumes = [40, 41, 12.5].map((original_volume, index) => ({
    id: index + 1,
    original_volume,
    answer_modes: ['app', 'fax', 'off', 'app'],
    ring_users: ['ana', 7, null],
  }));
  service.replies['GET /phone-numbers'] = answer([...volumes, { id: '12' }, null]);
  const numbers = (await dataOf(api.listNumbers())) as Record<string, unknown>[];
  expect(numbers.map(({ originalVolume }) => originalVolume)).toEqual([40, null, null]);
  // The unknown mode 'fax' and the second 'app' go, and so does the null user, but the user 7
  // stays.
  expect(numbers[0]).toMatchObject({ answerModes: ['app', 'off'], ringUsers: ['ana', 7] });
});

it('reads what the account may call with', async () => {
  const setup = {
    steps: [{ id: 'phone_code', state: 'waiting' }, { state: 'done' }],
    can: { call_phones: true },
    numbers: [{ number: '+34612345678', mine: true }, { number: '0034612345678' }],
  };
  service.replies['GET /phone-calls/setup'] = answer(setup);
  expect(await dataOf(api.getCallSetup())).toMatchObject({
    steps: [{ id: 'phone_code', state: 'todo', optional: false }],
    canCallPhones: true,
    languages: null,
    numbers: [{ number: '+34612345678', country: '', mine: true }],
  });
  // An absent list of languages gives null and an empty one stays empty, so the two can be told
  // apart.
  service.replies['GET /phone-calls/setup'] = answer({ languages: [] });
  expect(await dataOf(api.getCallSetup())).toMatchObject({ canCallPhones: false, languages: [] });
  service.replies['GET /caller-id/'] = answer({ countries: ['ES', 'es', 'ESP'] });
  expect(await dataOf(api.getCallerId())).toEqual({ countries: ['ES'], number: null });
});

describe('a call', () => {
  const call = { idempotencyKey: 'k', to: '+34612345678', fromLanguage: 'es', toLanguage: 'fr' };

  it('sends its own key again when the answer was lost', async () => {
    // The first request gets a 502 and the second the ticket, both within a single startPhoneCall.
    // The two recorded bodies must carry the same key, or the service could not tell a repeat from
    // a second call.
    const answers = [{ status: 502 }, answer({ room: 'r', token: 't', url: 'wss://media' })];
    service.replies['POST /phone-calls'] = () => answers.shift() ?? { status: 500 };
    expect(await dataOf(api.startPhoneCall(call))).toEqual({
      room: 'r',
      token: 't',
      url: 'wss://media',
    });
    const sent = { body: { idempotency_key: 'k', to: call.to } };
    expect(service.requests).toMatchObject([sent, sent]);
  });

  it('has no ticket when a part of it is missing, and rings when its state is unknown', async () => {
    // The url is absent, so the answer counts as ok but its ticket is null; callers have to check
    // data as well as ok.
    service.replies['POST /phone-calls'] = answer({ room: 'r', token: 't' });
    service.replies['GET /phone-calls/r'] = answer({ status: 'dreaming' });
    expect(await api.startPhoneCall(call)).toEqual({ ok: true, data: null });
    const ringing = { status: 'ringing', reason: null, sides: null };
    expect(await api.getPhoneCall('r')).toEqual({ ok: true, data: ringing });
  });
});

it('sends a code once, although the answer is lost', async () => {
  // A 502 makes startPhoneCall send again, but here two calls must leave exactly two requests.
  service.replies['POST /caller-id/'] = { status: 502 };
  service.replies['POST /caller-id/confirm'] = { status: 502 };
  await api.sendCallerIdCode('+34612345678', 'sms');
  await api.confirmCallerId('+34612345678', '123456');
  expect(service.requests).toHaveLength(2);
});

it('uploads a document only for somebody who is signed in', async () => {
  service.replies['POST /phone-numbers/documents'] = answer({ document_id: 'd1' });
  const file = new Blob(['%PDF']);
  expect(await dataOf(api.uploadDocument(file, 'dni.pdf'))).toEqual({ documentId: 'd1' });
  expect(service.requests[0]?.body).toBeInstanceOf(FormData);
  // Without a user the upload ends with 401 before it reaches the service, so the count of
  // requests stays at one.
  signInAs(null);
  expect(await api.uploadDocument(file, 'dni.pdf')).toMatchObject({ ok: false, status: 401 });
  expect(service.requests).toHaveLength(1);
});

it('hears of its calls and numbers on both connections, until it stops listening', () => {
  const heard: unknown[] = [];
  // A watcher registers the same function on both sockets, so this set holds it once and each
  // payload is heard once. With real sockets the handler may run twice.
  const listeners = new Set<(payload: unknown) => void>();
  for (const socket of [callSocketService, messagingSocketService]) {
    // The event name is ignored: whatever is registered hears each payload. The call is therefore
    // no longer watched when the notices begin.
    const add = (_event: string, listener: never) => listeners.add(listener);
    const remove = (_event: string, listener: never) => listeners.delete(listener);
    vi.spyOn(socket, 'on').mockImplementation(add as never);
    vi.spyOn(socket, 'off').mockImplementation(remove as never);
  }
  const say = (payload: unknown) => {
    for (const listener of listeners) listener(payload);
  };
  const stopCall = api.watchPhoneCall('r', (status) => heard.push(status.status));
  // None of these is heard: the first is no record, the second has no status and the third belongs
  // to another room.
  for (const payload of [null, { room: 'r' }, { room: 's', status: 'active' }]) say(payload);
  say({ room: 'r', status: 'active' });
  stopCall();
  const stopNotices = api.watchNumberNotices((notice) => heard.push(notice.phoneNumberId));
  for (const id of ['12', 0]) say({ type: 'active', phone_number_id: id });
  stopNotices();
  expect(heard).toEqual(['active', 12, null]);
  expect(listeners.size).toBe(0);
});
