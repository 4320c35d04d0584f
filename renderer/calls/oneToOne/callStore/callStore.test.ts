import i18next, { type ParseKeys } from 'i18next';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { i18nReady } from '../../../core/language';
import { noticeStore } from '../../../core/notices';
import { AuthStore, markTokenRestored } from '../../../core/session';
import { type CallEvents, callSocketService } from '../../../core/sockets';
import { MicrophoneArbiter } from '../../../core/sound';
import { fakeService, signInAs } from '../../../core/testing';
import { type CallRequest, callStore, isSameSession } from '.';

const TO_BEN: CallRequest = {
  calleeId: 'ben',
  calleeUsername: 'ben',
  sourceLanguage: 'es',
  targetLanguage: 'fr',
  translationEnabled: true,
  callType: 'audio',
};
const FROM_BEN = { call_session_id: 'S1', caller_id: 'ben', caller_username: 'ben' };
const PLACED = {
  success: true,
  call_session: { id: 's1' },
  caller_token: 'key',
  livekit_url: 'wss://room.invalid',
};

let service: ReturnType<typeof fakeService>;
let stop: () => void;
const call = () => callStore.getState();
const notice = () => noticeStore.getState().aviso?.mensaje;
const text = (key: ParseKeys | null) => (key ? i18next.t(key) : undefined);

/** As the service says it over the socket. */
function hear<Name extends keyof CallEvents>(event: Name, payload: CallEvents[Name]) {
  Reflect.get(callSocketService, 'bus').emit(event, payload);
}

beforeAll(async () => void (await i18nReady));
beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/initiate'] = { body: PLACED };
  service.replies['POST /calls/end'] = {};
  service.replies['GET /calls/history'] = { body: { calls: [] } };
  service.replies['POST /calls/reject'] = {};
  stop = call().setupSocketListeners();
});
afterEach(() => {
  stop();
  call().resetCall();
  noticeStore.getState().ocultar();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

describe('a call that this person makes', () => {
  it('rings, and is connected once it is answered', async () => {
    service.replies['POST /calls/initiate'] = {
      body: { ...PLACED, translation_enabled: 0, callee_language: 'en' },
    };
    expect(await call().initiateCall(TO_BEN)).toBe(true);
    expect(call()).toMatchObject({
      callState: 'ringing',
      liveKitToken: 'key',
      translationEnabled: false,
      calleeLanguage: 'en',
    });
    hear('call_answered', { call_session_id: 'other' });
    expect(call().callState).toBe('ringing');
    hear('call_answered', { call_session_id: 'S1', callee_language: ' de ' });
    expect(call()).toMatchObject({
      callState: 'connected',
      liveKitToken: 'key',
      calleeLanguage: 'de',
    });
  });

  it('is tried once more after a call that the service still held', async () => {
    const refusal = { status: 409, body: { error: 'You already have an active call' } };
    service.replies['POST /calls/initiate'] = refusal;
    service.replies['POST /calls/end-active'] = {};
    expect(await call().initiateCall(TO_BEN)).toBe(false);
    expect(service.requests.map((request) => request.call)).toEqual([
      'POST /calls/initiate',
      'POST /calls/end-active',
      'POST /calls/initiate',
    ]);
    const inProgress = text('phoneNumbers.errors.call_in_progress');
    expect([call().callState, notice()]).toEqual(['idle', inProgress]);
  });

  it('has failed soon when the service never answers', async () => {
    vi.stubGlobal('fetch', (_address: string, { signal }: { signal: AbortSignal }) => {
      return new Promise((_resolve, reject) => {
        signal.addEventListener('abort', () => reject(signal.reason));
      });
    });
    const isPlaced = call().initiateCall(TO_BEN);
    await vi.advanceTimersByTimeAsync(30_000);
    expect([await isPlaced, notice()]).toEqual([false, text('call.errors.couldNotStart')]);
  });

  it.each(['lost', 'late'])(
    'is there once it is answered, though its own answer is %s',
    async (way) => {
      const answer = { call_session_id: 's1', callee_id: 'ben', caller_token: 'key' };
      service.replies['POST /calls/initiate'] = async () => {
        hear('call_answered', { ...answer, callee_id: 'eva' });
        expect(call().callState).toBe('initiating');
        hear('call_answered', answer);
        await vi.advanceTimersByTimeAsync(1000);
        return way === 'late' ? { body: PLACED } : 'no answer';
      };
      expect(await call().initiateCall(TO_BEN)).toBe(true);
      await vi.advanceTimersByTimeAsync(10_000);
      expect(call()).toMatchObject({
        callState: 'connected',
        callSessionId: 's1',
        liveKitToken: 'key',
      });
      expect(service.count('POST /calls/end')).toBe(0);
    },
  );

  it('has failed when the service says so with a good status', async () => {
    service.replies['POST /calls/initiate'] = { body: { ...PLACED, success: false } };
    expect(await call().initiateCall(TO_BEN)).toBe(false);
    expect(call().callState).toBe('error');
  });

  it('does not take the place of one that goes on', async () => {
    await call().initiateCall(TO_BEN);
    hear('call_answered', { call_session_id: 's1' });
    expect(await call().initiateCall({ ...TO_BEN, calleeId: 'eva' })).toBe(false);
    expect(call()).toMatchObject({ callState: 'connected', calleeId: 'ben' });
    expect(service.count('POST /calls/initiate')).toBe(1);
  });

  it('does not end a video call that only its window knows of', async () => {
    const endOther = MicrophoneArbiter.begin('call');
    expect(await call().initiateCall(TO_BEN)).toBe(false);
    endOther();
    expect(service.requests).toEqual([]);
    expect(notice()).toBe(text('phoneNumbers.errors.call_in_progress'));
  });

  it('is ended again when it begins after nobody wants it any more', async () => {
    service.replies['POST /calls/initiate'] = () => {
      call().resetCall();
      return { body: PLACED };
    };
    expect(await call().initiateCall(TO_BEN)).toBe(false);
    expect(service.requests.at(-1)).toMatchObject({
      call: 'POST /calls/end',
      body: { call_session_id: 's1', other_user_id: 'ben' },
    });
  });

  it.each([
    ['s0', 'incoming', 'before'],
    ['s0', 'incoming', 'meanwhile'],
    ['S2', 'outgoing', 'meanwhile'],
    ['s0', 'incoming', 'after'],
    ['S2', 'outgoing', 'after'],
  ])('is one of two when both call each other: with %s it is %s', async (theirs, left, when) => {
    const theirCall = { ...FROM_BEN, call_session_id: theirs };
    service.replies['GET /calls/ringing'] = { body: { ringing: true, call: theirCall } };
    service.replies['POST /calls/initiate'] = () => {
      if (when === 'meanwhile') hear('incoming_call', theirCall);
      return { body: PLACED };
    };
    if (when === 'before') hear('incoming_call', theirCall);
    expect(await call().initiateCall(TO_BEN)).toBe(true);
    if (when === 'after') hear('incoming_call', theirCall);
    await vi.advanceTimersByTimeAsync(0);
    expect(call()).toMatchObject({ callState: 'ringing', callDirection: left });
    const ended = service.requests.filter((request) => request.call === 'POST /calls/end');
    expect(ended.map(({ body }) => body)).toEqual(
      left === 'incoming' ? [expect.objectContaining({ call_session_id: 's1' })] : [],
    );
  });

  it.each([
    ['active', 'connected'],
    ['rejected', 'ended'],
    ['ended', 'ended'],
    ['ringing', 'ringing'],
    [undefined, 'ringing'],
  ])('is %s already when its window begins to listen: %s', async (status, callState) => {
    await call().initiateCall(TO_BEN);
    service.replies['GET /calls/status/s1'] = status
      ? { body: { call: { id: 's1', status } } }
      : { status: 404 };
    await call().catchUp();
    expect(call()).toMatchObject({ callState, liveKitToken: 'key' });
  });
});

describe('a call that rings here', () => {
  const ringsAtService = (session: string) => ({
    body: { ringing: true, call: { ...FROM_BEN, call_session_id: session } },
  });

  it('is answered with what lets this side into the room', async () => {
    hear('incoming_call', { ...FROM_BEN, video_enabled: 'true', translation_enabled: true });
    expect(call()).toMatchObject({ callState: 'ringing', callType: 'video' });
    hear('incoming_call', FROM_BEN);
    service.replies['POST /calls/accept'] = {
      body: { callee_token: 'key', livekit_url: 'wss://room.invalid', translation_enabled: '1' },
    };
    expect(await call().acceptCall()).toBe(true);
    expect(call()).toMatchObject({
      callState: 'connected',
      liveKitToken: 'key',
      translationEnabled: true,
    });
    // The device that has answered hears of it as well.
    hear('call_answered', { call_session_id: 's1' });
    hear('incoming_call', FROM_BEN);
    expect(call()).toMatchObject({ callState: 'connected', liveKitToken: 'key' });
  });

  it('ends what runs with a telephone or the assistant once it is accepted', async () => {
    const hangUp = vi.fn();
    const release = MicrophoneArbiter.begin('call', { hangUp });
    hear('incoming_call', FROM_BEN);
    expect(hangUp).not.toHaveBeenCalled();
    await call().acceptCall();
    expect(hangUp).toHaveBeenCalledOnce();
    release();
  });

  it('falls silent when another device answers', () => {
    hear('incoming_call', FROM_BEN);
    hear('call_answered', { call_session_id: 's1' });
    expect(call()).toMatchObject({ callState: 'idle', callSessionId: null });
  });

  it('is not taken up again when the caller gives up before the answer', async () => {
    hear('incoming_call', FROM_BEN);
    service.replies['POST /calls/accept'] = () => {
      hear('call_ended', { call_session_id: 's1' });
      return { body: { callee_token: 'key' } };
    };
    expect(await call().acceptCall()).toBe(false);
    expect(call()).toMatchObject({ callState: 'ended', liveKitToken: null });
  });

  it.each(['accept', 'initiate'])(
    'waits while the service has not answered to an %s, and rings then',
    async (request) => {
      const fromEva = { ...FROM_BEN, caller_id: 'eva', call_session_id: 's2' };
      service.replies['GET /calls/ringing'] = { body: { ringing: true, call: fromEva } };
      service.replies[`POST /calls/${request}`] = async () => {
        for (let calls = 0; calls < 3; calls += 1) {
          hear('incoming_call', fromEva);
          await vi.advanceTimersByTimeAsync(500);
        }
        return { body: { ...PLACED, callee_token: 'key' } };
      };
      if (request === 'accept') hear('incoming_call', FROM_BEN);
      const begun = request === 'accept' ? call().acceptCall() : call().initiateCall(TO_BEN);
      expect(await begun).toBe(true);
      expect(call()).toMatchObject({ liveKitToken: 'key' });
      expect(isSameSession(call().callSessionId, 's1')).toBe(true);
      await vi.advanceTimersByTimeAsync(0);
      expect(call()).toMatchObject({ callState: 'ringing', callSessionId: 's2' });
      expect(service.count('POST /calls/end')).toBe(0);
    },
  );

  it.each(['phone_number', 'user', 'video'])(
    'is over without a word where another device has taken it: %s',
    async (kind) => {
      const event = kind === 'video' ? 'incoming_video_call' : 'incoming_call';
      hear(event, { ...FROM_BEN, kind });
      service.replies['POST /calls/accept'] = { status: 409, body: { error: 'call_taken' } };
      expect(await call().acceptCall()).toBe(false);
      expect([call().callState, notice()]).toEqual(['idle', undefined]);
    },
  );

  it('goes on where another device has taken it, also when the next one rings here', async () => {
    hear('incoming_call', FROM_BEN);
    service.replies['GET /calls/ringing'] = ringsAtService('s2');
    service.replies['POST /calls/accept'] = () => {
      hear('incoming_call', { ...FROM_BEN, call_session_id: 's2' });
      return { status: 409, body: { error: 'call_taken' } };
    };
    expect(await call().acceptCall()).toBe(false);
    await vi.advanceTimersByTimeAsync(0);
    expect([call().callSessionId, service.count('POST /calls/end')]).toEqual(['s2', 0]);
  });

  it('shows nothing of its caller that is no text', () => {
    const hostile = { ...FROM_BEN, caller_username: {}, caller_language: ['fr'] };
    hear('incoming_call', hostile as unknown as CallEvents['incoming_call']);
    expect(call()).toMatchObject({
      callState: 'ringing',
      callerUsername: null,
      callerLanguage: null,
    });
  });

  it('does not take the place of the call in a window of its own', () => {
    stop();
    stop = call().setupSocketListeners({ rings: false });
    callStore.setState({ callState: 'connected', callSessionId: 's1' });
    hear('incoming_call', { ...FROM_BEN, call_session_id: 's2' });
    expect(call()).toMatchObject({ callState: 'connected', callSessionId: 's1' });
  });

  it('rings also when it began before anybody listened', async () => {
    stop();
    service.replies['GET /calls/ringing'] = ringsAtService('s1');
    vi.spyOn(callSocketService, 'isConnected').mockReturnValue(true);
    vi.spyOn(document, 'hasFocus').mockReturnValue(false);
    const showIncomingCall = vi.fn(async () => true);
    vi.stubGlobal('desktopApi', { showIncomingCall });
    stop = call().setupSocketListeners();
    await vi.waitFor(() => expect(call().callState).toBe('ringing'));
    const shown = expect.objectContaining({ callerName: 'ben', callType: 'audio' });
    expect(showIncomingCall).toHaveBeenCalledExactlyOnceWith(shown);
  });

  it.each(['call_ended', 'call_rejected', 'call_answered'] as const)(
    'rings again once a later one is gone: %s',
    async (event) => {
      hear('incoming_call', FROM_BEN);
      hear('incoming_call', { ...FROM_BEN, call_session_id: 's2' });
      service.replies['GET /calls/ringing'] = ringsAtService('s1');
      hear(event, { call_session_id: 's2' });
      await vi.advanceTimersByTimeAsync(2000);
      expect(call()).toMatchObject({ callState: 'ringing', callSessionId: 's1' });
    },
  );

  it('does not begin to ring after its end, nor for the next who signs in', async () => {
    for (const happen of [() => hear('call_ended', { call_session_id: 's1' }), () => stop()]) {
      service.replies['GET /calls/ringing'] = () => {
        service.replies['GET /calls/ringing'] = { body: { ringing: false } };
        happen();
        return ringsAtService('s1');
      };
      await call().askWhatRings();
      expect(call().callState).toBe('idle');
    }
  });

  it.each([
    ['did not come through', { status: 400 }, 'common.errorAnsweringCall'],
    [
      'came while the person talked at another device',
      { status: 409, body: { error: 'already have an active call' } },
      'phoneNumbers.errors.call_in_progress',
    ],
  ] as const)('can be answered once more when the first answer %s', async (_, reply, told) => {
    hear('incoming_call', FROM_BEN);
    service.replies['POST /calls/accept'] = reply;
    service.replies['GET /calls/ringing'] = ringsAtService('s1');
    expect(await call().acceptCall()).toBe(false);
    expect(notice()).toBe(text(told));
    await vi.advanceTimersByTimeAsync(0);
    expect(call().callState).toBe('ringing');
    service.replies['POST /calls/accept'] = { body: { callee_token: 'key' } };
    expect(await call().acceptCall()).toBe(true);
  });
});

describe('the end', () => {
  const talkToBen = () =>
    callStore.setState({
      callState: 'connected',
      callDirection: 'outgoing',
      callSessionId: 's1',
      calleeId: 'ben',
    });

  it.each([
    ['SESSION_CLOSED', 'sesiones.sessionClosed'],
    [' timeout ', 'call.endedReason.timeout'],
    ['user_ended', null],
  ] as const)('says why, when nobody of the two has chosen it: %s', async (reason, key) => {
    talkToBen();
    hear('call_ended', { call_session_id: 's1', reason });
    expect([call().callState, notice()]).toEqual(['ended', text(key)]);
    await vi.advanceTimersByTimeAsync(1500);
    expect(call().callState).toBe('idle');
  });

  it('comes here although the service does not answer', async () => {
    talkToBen();
    service.replies['POST /calls/end'] = () => new Promise(() => {});
    const ended = call().endCall('user_ended');
    expect(call().callState).toBe('ending');
    await vi.advanceTimersByTimeAsync(3000);
    await ended;
    expect(call().callState).toBe('ended');
  });

  it('does not touch the next call', async () => {
    talkToBen();
    await call().endCall();
    service.replies['POST /calls/initiate'] = {
      body: { ...PLACED, call_session: { id: 's2' } },
    };
    await call().initiateCall(TO_BEN);
    hear('call_ended', { call_session_id: 's1' });
    await vi.advanceTimersByTimeAsync(2000);
    expect(call()).toMatchObject({ callState: 'ringing', callSessionId: 's2' });
  });
});

describe('what is said', () => {
  it('stays for five seconds, or until somebody goes on', async () => {
    AuthStore.setState((state) => ({ user: state.user && { ...state.user, id: 'ana' } }));
    callStore.setState({ callState: 'connected', callSessionId: 's1' });
    const say = (source_user: string, text: string) =>
      hear('translation_text', { call_session_id: 's1', source_user, text, timestamp: 1 });
    say('ben', 'Bonjour');
    say('ana', 'Hola');
    await vi.advanceTimersByTimeAsync(3000);
    say('ben', 'Ça va ?');
    await vi.advanceTimersByTimeAsync(2500);
    expect([call().currentSubtitle?.text, call().mySubtitle]).toEqual(['Ça va ?', null]);
  });

  it('goes on untranslated when the translation stops', () => {
    callStore.setState({ callState: 'connected', callSessionId: 's1', translationEnabled: true });
    hear('call_translation_stopped', { call_session_id: 's1' });
    expect([call().translationEnabled, notice()]).toEqual([
      false,
      text('call.translationStopped.sinMotivo'),
    ]);
  });
});
