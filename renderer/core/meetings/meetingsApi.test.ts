/*
 * Runs MeetingsApi against a fake service and checks both the results and the requests that were
 * sent. A test first places replies under keys made of method and path, then calls the api and
 * inspects what came back or what service.requests recorded. The fake service is made anew for
 * each test, while the api object is shared by them all.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { markTokenRestored } from '../session/tokenSlot';
import { fakeService, signInAs } from '../testing';
import type { MeetingDraft } from './meetingsAdapter';
import { MeetingsApi } from './meetingsApi';

const api = new MeetingsApi();
let service: ReturnType<typeof fakeService>;

/**
 * In the service's own spelling; the results use names such as joinCode.
 */
const meeting = { id: 'm1', join_code: '439812007', title: 'Equipo', starts_at: 1, ends_at: 2 };
/**
 * The usual envelope: success and the payload under data.
 */
const answer = (data: unknown) => ({ body: { success: true, data } });
/**
 * A refusal in which status and body agree.
 */
const refuse = (error: string, message?: string) => ({
  status: 409,
  body: { success: false, error, message },
});
/**
 * Gives the body of the first matching request only; undefined if there was none.
 */
const bodyOf = (call: string) => service.requests.find((request) => request.call === call)?.body;

// The console is silenced because many of these tests provoke failures that get logged.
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

// The code comes from the body's error, else from the request's own error, such as "HTTP 404",
// else it is the general one. A successful reply without a usable meeting is a bad response.
it.each([
  [{ status: 404, body: { error: 'NOT_FOUND', message: 'Gone' } }, ['NOT_FOUND', 'Gone']],
  [{ status: 404, body: null }, ['HTTP 404', undefined]],
  [{ status: 404, body: { message: 'Gone' } }, ['Gone', 'Gone']],
  [{ body: { success: false } }, ['MEETING_REQUEST_FAILED', undefined]],
  [{ body: null }, ['MEETING_BAD_RESPONSE', undefined]],
  [answer({ other: 1 }), ['MEETING_BAD_RESPONSE', undefined]],
])('reads the refusal %j', async (reply, [error, message]) => {
  service.replies['GET /scheduled-meetings/m1'] = reply;
  expect(await api.getMeeting('m1')).toEqual({ success: false, error, message });
});

it('lists the other meetings when one could not be told', async () => {
  // The null entry must be dropped without failing the whole list.
  service.replies['GET /scheduled-meetings'] = answer({ meetings: [null, meeting] });
  expect(await api.listMeetings({})).toMatchObject({ success: true, data: [{ id: 'm1' }] });
});

it('takes silence for a yes where there is nothing to answer', async () => {
  // The same empty body is a bad response for getMeeting, which needs data.
  service.replies['DELETE /scheduled-meetings/m1'] = { body: null };
  expect(await api.cancelMeeting('m1')).toEqual({ success: true });
});

it('asks once for a new meeting, and says goodbye once, although the answer is lost', async () => {
  // The keys for creating, starting at once and leaving, in the order of the calls below.
  const calls = ['', '/instant', '/m1/leave'].map((path) => `POST /scheduled-meetings${path}`);
  for (const call of calls) service.replies[call] = { status: 502 };
  expect(await api.createMeeting({} as MeetingDraft)).toMatchObject({ success: false });
  expect(await api.createInstantMeeting('Equipo')).toMatchObject({ success: false });
  // Repeated, it would put out who has come back meanwhile.
  expect(await api.leaveMeeting('m1')).toMatchObject({ success: false });
  // Three calls, three requests: none was repeated after its 502.
  expect(service.requests).toHaveLength(3);
});

it('keeps the passcode of a new meeting, which comes only once', async () => {
  // The passcode is only in this reply, not in the meeting that is read afterwards, so the result
  // has to combine the two.
  const created = { meeting, passcode: '1234', emails_sent: false };
  service.replies['POST /scheduled-meetings'] = answer(created);
  // The null participant must drop out and leave only ana.
  const participants = [null, { user_id: 'ana' }];
  service.replies['GET /scheduled-meetings/m1'] = answer({ meeting, participants });
  // "boss" is no known control, so the request must leave the field out altogether.
  const result = await api.createMeeting({ chatControl: 'boss' } as never);
  expect(result).toMatchObject({
    data: { passcode: '1234', participants: [{ userId: 'ana' }] },
    correosSinEnviar: true,
  });
  expect(bodyOf('POST /scheduled-meetings')).not.toHaveProperty('chat_control');
});

describe('a change', () => {
  // A title and a person together need two requests, PATCH for the one and invite for the other.
  const changes = { title: 'Otra', participantUserIds: ['eva'] };

  // Both outcomes count: a PATCH answered with NOT_FOUND followed by a successful invitation gives
  // ONLY_INVITED. If the invitation is refused too, or the PATCH is refused outright, the error is
  // NOT_UPDATED.
  it.each([
    ['of somebody who may only invite', refuse('NOT_FOUND'), answer({}), 'ONLY_INVITED'],
    ['of a meeting that is only readable', refuse('NOT_FOUND'), refuse('NO'), 'NOT_UPDATED'],
    ['that is refused', refuse('NOT_UPDATED'), refuse('NO'), 'NOT_UPDATED'],
  ])('%s says so', async (_name, patched, invited, error) => {
    service.replies['PATCH /scheduled-meetings/m1'] = patched;
    service.replies['POST /scheduled-meetings/m1/invite'] = invited;
    service.replies['GET /scheduled-meetings/m1'] = answer({ meeting });
    expect(await api.updateMeeting('m1', changes)).toMatchObject({ success: false, error });
  });

  it('stands although those invited do not want it', async () => {
    service.replies['PATCH /scheduled-meetings/m1'] = answer({ meeting });
    service.replies['POST /scheduled-meetings/m1/invite'] = refuse('INVITE_NOT_ALLOWED');
    service.replies['GET /scheduled-meetings/m1'] = answer({ meeting });
    const result = await api.updateMeeting('m1', changes);
    expect(result).toMatchObject({ success: true, invitacionRechazada: true });
    // Each request carries only its own part of the change.
    expect(bodyOf('PATCH /scheduled-meetings/m1')).toEqual({ title: 'Otra' });
    expect(bodyOf('POST /scheduled-meetings/m1/invite')).toEqual({ invite_users: ['eva'] });
  });

  it('of the people alone asks for no other, and knows nobody whom it could not read', async () => {
    service.replies['POST /scheduled-meetings/m1/invite'] = answer({});
    // The first reading succeeds and names ana; any later one is refused.
    const replies = [answer({ meeting, participants: [{ user_id: 'ana' }] })];
    service.replies['GET /scheduled-meetings/m1'] = () => replies.shift() ?? refuse('NO');
    const result = await api.updateMeeting('m1', { participantUserIds: ['eva'] });
    // The meeting's data survives the failed second reading, but the participants from before the
    // invitation are not passed off as current.
    expect(result).toMatchObject({ success: true, data: { id: 'm1', participants: [] } });
    expect(service.count('PATCH /scheduled-meetings/m1')).toBe(0);
  });
});

it('leaves out cancelled meetings, also those that the service sends all the same', async () => {
  // The second meeting is cancelled, in the service's Spanish word.
  const meetings = [meeting, { ...meeting, id: 'm2', status: 'cancelada' }];
  service.replies['GET /scheduled-meetings'] = answer({ meetings });
  const { data } = await api.listMeetings({ includeCancelled: false });
  expect(data?.map(({ id }) => id)).toEqual(['m1']);
  // Without the option nothing is filtered, so both meetings stay.
  expect((await api.listMeetings({})).data).toHaveLength(2);
});

it('lets a guest come back as the same person, and a stranger not sign anybody out', async () => {
  // Listens for the event that would sign the person out.
  const signedOut = vi.fn();
  window.addEventListener('auth:invalid', signedOut);
  // The guest_jwt is the credential that the second join has to send back.
  const join = { meeting_id: 'm1', participant_identity: 'guest_1', guest_jwt: 'pass' };
  const path = '/scheduled-meetings/by-code/439812007';
  service.replies[`POST ${path}/guest-join`] = answer({ join });
  const request = { joinCode: '439812007', displayName: 'Eva' };
  await api.guestJoinMeeting(request);
  await api.guestJoinMeeting(request);
  const bodies = service.requests.map(({ body }) => body);
  // The first request has no credential yet; the second carries the one from the first answer.
  expect(bodies).toEqual([{ display_name: 'Eva' }, { display_name: 'Eva', guest_jwt: 'pass' }]);
  // A 401 for a wrong passcode concerns the meeting, not the person's own session.
  service.replies[`POST ${path}/join`] = { status: 401, body: { error: 'BAD_PASSCODE' } };
  expect(await api.joinMeeting(request)).toMatchObject({ error: 'BAD_PASSCODE' });
  expect(signedOut).not.toHaveBeenCalled();
});

it('takes a decision for done that was carried out while its answer got lost', async () => {
  const path = 'POST /scheduled-meetings/m1/lobby/guest_1/admit';
  const refusal = { status: 409, body: { success: false, error: 'NOT_WAITING' } };
  service.replies[path] = refusal;
  // With no lost answer before it, NOT_WAITING is an ordinary failure.
  expect(await api.admitGuest('m1', 'guest_1', true)).toMatchObject({ error: 'NOT_WAITING' });
  vi.useFakeTimers();
  // The reply replaces itself: the first request gets no answer, the repeated one hears that
  // nobody is waiting any more. After a lost answer this means that the first request was carried
  // out.
  service.replies[path] = () => {
    service.replies[path] = refusal;
    return 'no answer';
  };
  const admission = api.admitGuest('m1', 'guest_1', true);
  // Runs the wait before the repetition without real time passing.
  await vi.runAllTimersAsync();
  vi.useRealTimers();
  expect(await admission).toEqual({ success: true });
});

// The list comes either under "waiting" or bare. Vitest spreads rows into arguments only when all
// of them are arrays, so the object row keeps the second payload whole.
it.each([
  { waiting: [{ participant_identity: 'guest_1' }] },
  [{ participant_identity: 'guest_1' }],
])('reads who waits from %j', async (payload) => {
  service.replies['GET /scheduled-meetings/m1/lobby'] = answer(payload);
  expect((await api.getLobby('m1')).data).toMatchObject([{ participantIdentity: 'guest_1' }]);
});
