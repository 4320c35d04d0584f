import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { markTokenRestored } from '../../core/session';
import { type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { fakeService, type Reply, signInAs } from '../../core/testing';
import { GROUP_JOIN_FAILED, GroupCallSource } from './GroupCallSource';
import { groupCallStore } from './groupCallStore';

const JOIN = 'POST /calls/group/join';
const LEAVE = 'POST /calls/group/leave';
const IN_A_CALL = { status: 409, body: { error: 'You already have an active call' } };
const STARTED = { group_id: 'g1', call_session_id: 's1', started_by_user_id: 'ben' };

const call = () => groupCallStore.getState();
const showNotification = vi.fn(async (_notice: { title: string; body: string }) => true);
let service: ReturnType<typeof fakeService>;
let removeListeners = () => {};

function hear<Name extends keyof MessagingEvents>(event: Name, payload: MessagingEvents[Name]) {
  Reflect.get(messagingSocketService, 'relay').call(messagingSocketService, event, payload);
}

const answerWith = (...active_participants: object[]) => ({
  body: {
    call_session: { id: 's1' },
    room_name: 'r1',
    caller_token: 'key',
    livekit_url: 'wss://r',
    is_new_call: active_participants.length === 0,
    translation_enabled: true,
    active_participants,
  },
});

beforeAll(async () => void (await i18nReady));
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('desktopApi', { showNotification });
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/end-active'] = {};
  service.replies[JOIN] = answerWith();
  service.replies[LEAVE] = {};
  removeListeners = call().setupSocketListeners();
});
afterEach(() => {
  removeListeners();
  call().resetGroupCall();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

it('waits alone in a new call until somebody comes', async () => {
  expect(await call().joinGroupCall('g1')).toBe(true);
  expect(service.requests.map(({ call }) => call)).toEqual(['POST /calls/end-active', JOIN]);
  expect(call()).toMatchObject({ callState: 'waiting', callSessionId: 's1', isAdmin: true });
  for (let times = 0; times < 2; times += 1) {
    hear('group_call_participant_joined', { group_id: 'g1', user_id: 'ben', username: 'Ben' });
  }
  expect(call()).toMatchObject({ callState: 'connected', participants: [{ odooId: 'ben' }] });
  hear('group_call_participant_left', { group_id: 'g1', user_id: 'ben' });
  expect(call()).toMatchObject({ callState: 'connected', participants: [] });
});

it('ends once more what keeps the person out of the call', async () => {
  const answers = [IN_A_CALL, answerWith({ odoo_id: 'ben' })];
  service.replies[JOIN] = () => answers.shift() ?? IN_A_CALL;
  expect(await call().joinGroupCall('g1')).toBe(true);
  expect(call().callState).toBe('connected');
  expect(service.count('POST /calls/end-active')).toBe(2);
});

it('leaves a call that it gets into after the person has hung up', async () => {
  service.replies[JOIN] = () => {
    call().resetGroupCall();
    return answerWith();
  };
  expect(await call().joinGroupCall('g1')).toBe(false);
  await vi.waitFor(() => expect(service.count(LEAVE)).toBe(1));
  expect(service.requests.at(-1)?.body).toEqual({ call_session_id: 's1' });
  expect(call().callState).toBe('idle');
});

it('rings on at nobody when it never learns that it has begun a call', async () => {
  vi.useFakeTimers();
  const created_at = new Date().toISOString();
  const begun = { id: 's1', outgoing: true, status: 'ringing', group_id: 'g1', created_at };
  const atAnotherDevice = { ...begun, id: 's3', created_at: '2026-01-01T08:00:00Z' };
  service.replies[JOIN] = 'no answer';
  service.replies['GET /calls/history'] = {
    body: {
      calls: [
        { ...begun, id: 's0', status: 'ended' },
        { ...begun, group_id: 'g2' },
        atAnotherDevice,
        begun,
      ],
    },
  };
  const isJoined = call().joinGroupCall('g1');
  await vi.advanceTimersByTimeAsync(10_000);
  expect([await isJoined, call().callState]).toEqual([false, 'idle']);
  const left = service.requests.filter((request) => request.call === LEAVE);
  expect(left.map(({ body }) => body)).toEqual([{ call_session_id: 's1' }]);
});

it('invites once to each call, and no longer when it is answered elsewhere or over', () => {
  // The person's own, from another device.
  const own = { ...STARTED, call_session_id: 'own' };
  hear('group_call_started', { ...own, started_by_user_id: 'ana' });
  hear('group_call_participant_joined', { ...own, user_id: 'eva' });
  expect(call().incomingGroupCall).toBeNull();

  hear('group_call_started', { ...STARTED, started_by_username: 'Ben' });
  hear('group_call_participant_joined', { ...STARTED, user_id: 'eva', username: 'Eva' });
  expect(call().incomingGroupCall).toMatchObject({ groupId: 'g1', callerUsername: 'Ben' });
  expect(showNotification).toHaveBeenCalledExactlyOnceWith({
    title: 'Llamada grupal · Grupo desconocido',
    body: 'Ben ha empezado una llamada de grupo',
    about: 'call of ben',
    needsWindow: true,
  });
  hear('group_call_participant_joined', { ...STARTED, user_id: 'ana' });
  expect(call().incomingGroupCall).toBeNull();
  hear('group_call_participant_joined', { ...STARTED, user_id: 'eva' });
  // The service tells of it again after a break of the line.
  hear('group_call_started', STARTED);
  expect(call().incomingGroupCall).toBeNull();

  hear('group_call_participant_joined', { ...STARTED, call_session_id: 's2', user_id: 'eva' });
  hear('group_call_ended', { group_id: 'g2' });
  expect(call().incomingGroupCall?.callerUserId).toBe('eva');
  hear('group_call_ended', { group_id: 'g1' });
  expect(call().incomingGroupCall).toBeNull();
});

it('rings for a group that calls again as soon as its call is over', () => {
  groupCallStore.setState({ groupId: 'g1', callSessionId: 's0', callState: 'connected' });
  hear('group_call_ended', { group_id: 'g1', call_session_id: 's0' });
  hear('group_call_started', STARTED);
  expect(call().incomingGroupCall).toMatchObject({ callSessionId: 's1' });
});

it('rings again for the first of two groups once the second is answered or over', async () => {
  vi.useFakeTimers();
  const shown = () => call().incomingGroupCall?.groupId;
  const ring = (group_id: string, started_by_user_id = `caller of ${group_id}`) => {
    const call_session_id = `call of ${group_id}`;
    hear('group_call_started', { ...STARTED, group_id, call_session_id, started_by_user_id });
  };
  for (const group of ['g1', 'g2', 'g3', 'g4']) ring(group);
  call().clearIncomingGroupCall();
  expect(shown()).toBe('g3');
  hear('group_call_ended', { group_id: 'g2', reason: null as never });
  // Declined on another device.
  hear('group_call_participant_left', { group_id: 'g3', user_id: 'ana' });
  expect(shown()).toBe('g1');
  await vi.advanceTimersByTimeAsync(30_000);
  ring('g5');
  await vi.advanceTimersByTimeAsync(30_000);
  hear('group_call_ended', { group_id: 'g5' });
  expect(shown()).toBeUndefined();

  // The same person can't be in both.
  for (const group of ['g6', 'g7']) ring(group, 'eva');
  call().clearIncomingGroupCall();
  expect(shown()).toBeUndefined();
});

it.each<[string, string, Reply]>([
  ['ended', 'status', { status: 404 }],
  ['was answered elsewhere', 'participants', { body: { participants: [{ odoo_id: 'ana' }] } }],
])(
  'rings no longer for a call that %s while the connection was gone',
  async (_what, path, reply) => {
    service.replies['GET /calls/group/s1/status'] = {};
    hear('group_call_started', STARTED);
    service.replies[`GET /calls/group/s1/${path}`] = reply;
    hear('connect', {});
    await vi.waitFor(() => expect(call().incomingGroupCall).toBeNull());
  },
);

it('rings for nobody who is in the call, and slept through the join with another device', async () => {
  const participants = [{ odoo_id: 'ana' }, { odoo_id: 'eva' }];
  service.replies['GET /calls/group/s1/participants'] = { body: { participants } };
  hear('group_call_participant_joined', { ...STARTED, user_id: 'eva' });
  await vi.waitFor(() => expect(call().incomingGroupCall).toBeNull());
});

it('forgets an ended call, but not the invitation that came meanwhile', async () => {
  vi.useFakeTimers();
  await call().joinGroupCall('g1');
  hear('group_call_ended', { group_id: 'g1' });
  hear('group_call_started', { ...STARTED, group_id: 'g2' });
  vi.advanceTimersByTime(1500);
  expect(call()).toMatchObject({
    callState: 'idle',
    groupId: null,
    incomingGroupCall: { groupId: 'g2' },
  });
});

it('gives a room session, or says why there is none', async () => {
  const source = GroupCallSource({ groupId: 'g1', groupName: 'Viaje', translationEnabled: true });
  service.replies[JOIN] = answerWith(
    { odoo_id: 'ben', odoo_username: 'Ben', preferredLanguage: 'en' },
    { odoo_username: 'Nobody' },
    { odoo_id: 'eva' },
  );
  expect(await source.join()).toEqual({
    sessionId: 's1',
    roomName: 'r1',
    livekitUrl: 'wss://r',
    token: 'key',
    translationEnabled: true,
    isModerator: false,
    participants: [
      { identity: 'ben', displayName: 'Ben', language: 'en' },
      { identity: 'eva', displayName: 'eva', language: undefined },
    ],
  });
  service.replies[JOIN] = { status: 403, body: { error: 'Full' } };
  await expect(source.join()).rejects.toThrow('Full');
  service.replies[LEAVE] = { status: 400 };
  await source.leave('s1');
});

it.each<[string, Reply]>([
  [GROUP_JOIN_FAILED, { status: 500 }],
  [GROUP_JOIN_FAILED, { status: 500, body: { error: 'SERVER_ERROR' } }],
  [GROUP_JOIN_FAILED, 'no answer'],
  [texts.phoneNumbers.errors.call_in_progress, IN_A_CALL],
])('says "%s" of a join that came to nothing: %j', async (text, reply) => {
  vi.useFakeTimers();
  service.replies[JOIN] = reply;
  const refused = expect(GroupCallSource({ groupId: 'g1', groupName: 'Viaje' }).join());
  await Promise.all([refused.rejects.toThrow(text), vi.advanceTimersByTimeAsync(60_000)]);
});

it('begins no call in place of the one that is meant, when that is over', async () => {
  service.replies['GET /calls/group/s1/status'] = { status: 404 };
  const source = GroupCallSource({ groupId: 'g1', groupName: 'Viaje', callSessionId: 's1' });
  await expect(source.join()).rejects.toThrow(texts.groups.incomingCall.noActiveCall);
  expect(service.count(JOIN)).toBe(0);
});
