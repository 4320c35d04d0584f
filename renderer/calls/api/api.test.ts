import i18next from 'i18next';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { markTokenRestored } from '../../core/session';
import { fakeService, signInAs } from '../../core/testing';
import {
  callService,
  endLostCall,
  groupCallService,
  parsePhoneLine,
  refusalText,
  videoCallService,
} from '.';
import { normalizeAcceptAnswer } from './acceptAnswer';

let service: ReturnType<typeof fakeService>;

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it.each([
  [{ ringing: true, call: { call_session_id: 's1', caller_id: 'ben' } }, 's1'],
  [{ ringing: true, call_session_id: 's2', caller_id: 'ben' }, 's2'],
  [{ ringing: 'true', call: { call_session_id: 's1', caller_id: 'ben' } }, undefined],
  [{ ringing: true, call: { call_session_id: 's1' } }, undefined],
])('reads what rings from %j', async (body, session) => {
  service.replies['GET /calls/ringing'] = { body };
  expect((await callService.getRingingCall())?.call_session_id).toBe(session);
});

it('says why somebody can not be called', async () => {
  const call = {
    calleeId: 'ben',
    sourceLanguage: 'es',
    targetLanguage: 'fr',
    translationEnabled: true,
  };
  service.replies['POST /calls/initiate'] = { status: 403, body: { code: 'call_not_allowed' } };
  const answer = await callService.initiateCall(call);
  expect(answer).toMatchObject({ success: false });
  const text = i18next.t('bloqueos.callNotAllowed');
  expect(refusalText(answer.success ? '' : answer.error)).toBe(text);
  await expect(videoCallService.startVideoCall(call)).rejects.toSatisfy(
    (error) => refusalText(error) === text,
  );
  expect(service.requests[0]?.body).toMatchObject({
    caller_voice_gender: 'male',
    video_enabled: false,
  });
});

describe('a call whose id never arrived', () => {
  const [sentAt, failedAt] = [100_000, 115_000];
  const call = (more: object) => ({
    id: 'lost',
    outgoing: true,
    status: 'ringing',
    with: { id: 'ben' },
    created_at: new Date(sentAt).toISOString(),
    ...more,
  });
  const placedAt = (time: number) => ({ created_at: new Date(time).toISOString() });
  const others = [
    call({ id: 'to eva', with: { id: 'eva' } }),
    call({ id: 'from ben', outgoing: false }),
    call({ id: 'over', status: 'ended' }),
    ...['ringing', 'active'].flatMap((status) => [
      call({ id: 'at the phone before', status, ...placedAt(sentAt - 6000) }),
      call({ id: 'with the phone instead', status, ...placedAt(failedAt + 6000) }),
    ]),
  ];

  it.each([
    ['rings', {}],
    ['was answered', { status: 'active' }],
    ['reached a service whose clock is behind', placedAt(sentAt - 4000)],
    ['reached one late whose clock is ahead', placedAt(failedAt + 4000)],
  ])('is hung up, as soon as the service can be asked, and none beside it: %s', async (_, more) => {
    let isReachable = false;
    service.replies['GET /calls/history'] = () => {
      const reply = isReachable ? { body: { calls: [...others, call(more)] } } : { status: 503 };
      isReachable = true;
      return reply;
    };
    service.replies['POST /calls/end'] = {};
    expect(await endLostCall('ben', { sentAt, failedAt })).toBe(true);
    const ends = service.requests.filter((request) => request.call === 'POST /calls/end');
    expect(ends.map(({ body }) => body)).toMatchObject([{ call_session_id: 'lost' }]);
  });

  it('leaves the next call to the same person alone', async () => {
    let isLost = true;
    service.replies['GET /calls/history'] = () => {
      isLost = false;
      return { body: { calls: [call({})] } };
    };
    expect(await endLostCall('ben', { sentAt, failedAt }, () => isLost)).toBe(false);
    expect(service.count('POST /calls/end')).toBe(0);
  });
});

it('understands both spellings of an accepted call', () => {
  expect(
    normalizeAcceptAnswer({ translation_enabled: '1', callee_token: '', liveKitToken: 'key' }),
  ).toMatchObject({ success: true, translationEnabled: true, liveKitToken: 'key', roomName: '' });
  expect(normalizeAcceptAnswer({ success: false }).success).toBe(false);
});

it('takes from a telephone call only what is sound', () => {
  const call = (line: object, phone: string) =>
    parsePhoneLine({ kind: 'phone_number', line, caller: { phone }, languages: { you: ' es ' } });
  expect(call({ id: '7', number: '+34612345678' }, '0034612345678')).toEqual({
    callerPhone: null,
    lineId: 7,
    lineNumber: '+34612345678',
    callerLanguage: null,
    myLanguage: 'es',
  });
  expect(call({ id: 1.5 }, '+33612345678')).toMatchObject({
    lineId: null,
    callerPhone: '+33612345678',
  });
  expect(parsePhoneLine({ kind: 'user', line: { id: 7 } })).toBeNull();
});

it('says goodbye to a group once, since a repeated one would put out who has come back', async () => {
  service.replies['POST /calls/group/leave'] = 'no answer';
  const answer = await groupCallService.leaveGroupCall({ callSessionId: 's1' });
  expect([answer.success, service.requests.length]).toEqual([false, 1]);
});

describe('video calls', () => {
  it('send languages and voice only when they are translated', async () => {
    service.replies['POST /calls/initiate'] = {
      body: { success: true, call_session: { id: 's1' }, caller_token: 'key' },
    };
    const call = { calleeId: 'ben', callerLanguage: 'es', calleeLanguage: 'fr' };
    expect(await videoCallService.startVideoCall(call)).toMatchObject({
      call_session_id: 's1',
      token: 'key',
    });
    await videoCallService.startVideoCall({ ...call, translationEnabled: true });
    const [direct, translated] = service.requests.map(({ body }) => body);
    expect(direct).toEqual({ callee_id: 'ben', video_enabled: true, translation_enabled: false });
    expect(translated).toMatchObject({ caller_language: 'es', caller_voice_gender: 'male' });
  });

  it('reject a start that did not work, and answer all other failures', async () => {
    service.replies['POST /calls/initiate'] = { body: { success: true } };
    await expect(videoCallService.startVideoCall({ calleeId: 'ben' })).rejects.toThrow();
    service.replies['POST /calls/end'] = 'no answer';
    expect(await videoCallService.endVideoCall('s1')).toMatchObject({ success: false });
  });
});
