import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { noticeStore } from '../../core/notices';
import { markTokenRestored } from '../../core/session';
import { type CallEvents, callSocketService } from '../../core/sockets';
import { MicrophoneArbiter } from '../../core/sound';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../core/testing';
import { groupCallStore } from '../group/groupCallStore';
import { callStore, tellCallGoesOnElsewhere } from '../oneToOne/callStore';
import { fakeCallWindow } from '../testing/fakeCallWindow';
import { IncomingCallHandler } from '.';
import { ringtoneService } from './ringtoneService';

const { incomingCall } = texts;
const FROM_BEN = {
  call_session_id: 's1',
  caller_id: 'ben',
  caller_username: 'Ben Lee',
  caller_language: 'en',
  callee_language: 'es',
  translation_enabled: true,
};
const callWindow = fakeCallWindow();
const { open, vanish: windowClosed } = callWindow;
let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;

const hear = <Name extends keyof CallEvents>(event: Name, payload: CallEvents[Name]) =>
  act(async () => Reflect.get(callSocketService, 'bus').emit(event, payload));

beforeAll(async () => void (await i18nReady));
beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(HTMLDialogElement.prototype, 'showModal').mockReturnValue();
  vi.stubGlobal('AudioContext', FakeAudio);
  vi.stubGlobal('desktopApi', {
    startRingtone: async () => true,
    stopRingtone: async () => true,
    callWindow,
  });
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/accept'] = { body: { callee_token: 'key', livekit_url: 'wss://r' } };
  service.replies['POST /calls/end'] = {};
  service.replies['POST /calls/reject'] = {};
  screen = await openScreen(<IncomingCallHandler />);
});
afterEach(async () => {
  windowClosed();
  await screen.unmount();
  callStore.getState().resetCall();
  groupCallStore.getState().resetGroupCall();
  noticeStore.getState().ocultar();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

const sound = vi.fn();

/** Only what the ringing needs; what it plays is nobody's business here. */
class FakeAudio {
  state = 'running';
  currentTime = 0;
  createOscillator = () => {
    if (this.state === 'running') sound();
    throw new Error('No sound here');
  };
  /** It may still call itself running for a moment. */
  async close() {
    await Promise.resolve();
    this.state = 'closed';
  }
}

it('rings until somebody answers, and hands the call over to its own window', async () => {
  await hear('incoming_call', FROM_BEN);
  expect(ringtoneService.isRinging()).toBe(true);
  expect(screen.text()).toContain(`${incomingCall.withTranslation} · EN → ES`);
  await screen.press(incomingCall.accept);
  expect(ringtoneService.isRinging()).toBe(false);
  expect(open.mock.lastCall?.[0]).toMatchObject({
    type: 'audio',
    callDirection: 'incoming',
    liveKitToken: 'key',
    remoteUserId: 'ben',
    sourceLanguage: 'es',
    targetLanguage: 'en',
  });
  await act(async () => windowClosed());
  expect(service.count('POST /calls/end')).toBe(1);
});

it('ends no call with its window that the person has taken up at another device', async () => {
  await hear('incoming_call', FROM_BEN);
  await screen.press(incomingCall.accept);
  tellCallGoesOnElsewhere('s1');
  await act(() => vi.waitFor(() => expect(callStore.getState().callState).toBe('idle')));
  await act(async () => windowClosed());
  expect(service.count('POST /calls/end')).toBe(0);
});

it.each([
  [{ success: true, alreadyOpen: true }, 1, '', texts.phoneNumbers.errors.call_in_progress],
  [{ success: false, error: 'no display' }, 0, '/call ', undefined],
])('leaves nobody waiting when the window answers %j', async (answer, ended, place, notice) => {
  vi.useFakeTimers();
  open.mockResolvedValueOnce(answer);
  service.replies['POST /calls/accept'] = async () => {
    vi.spyOn(MicrophoneArbiter, 'hasElsewhere').mockReturnValue(true);
    return { body: { callee_token: 'key', livekit_url: 'wss://r' } };
  };
  await hear('incoming_call', FROM_BEN);
  await screen.press(incomingCall.accept);
  await act(() => vi.advanceTimersByTimeAsync(3000));
  expect(service.count('POST /calls/end')).toBe(ended);
  expect(screen.text()).toContain(place);
  expect(noticeStore.getState().aviso?.mensaje).toBe(notice);
});

it('shows that an accepted call is on its way, and lets go of it', async () => {
  service.replies['POST /calls/accept'] = () => new Promise(() => {});
  await hear('incoming_call', FROM_BEN);
  await screen.press(incomingCall.accept);
  expect(screen.text()).toContain(incomingCall.connecting);
  await screen.press(incomingCall.decline);
  expect(service.count('POST /calls/end')).toBe(1);
  expect(screen.text()).not.toContain(incomingCall.connecting);
});

it('takes the place of a window that still shows the last call, though that is over', async () => {
  open.mockResolvedValueOnce({ success: true, alreadyOpen: true });
  await hear('incoming_call', { ...FROM_BEN, call_session_id: 's2' });
  await screen.press(incomingCall.accept);
  expect(callWindow.close).toHaveBeenCalledOnce();
  expect([open.mock.calls.length, service.count('POST /calls/end')]).toEqual([2, 0]);
});

const inviteToGroup = (id = 'g') =>
  act(async () =>
    groupCallStore.getState().setIncomingGroupCall({
      groupId: id,
      groupName: id.toUpperCase(),
      callSessionId: `${id}1`,
      callerUserId: `eva-of-${id}`,
      callerUsername: 'eva',
    }),
  );

it('ends a call with a telephone when the person joins a group instead', async () => {
  service.replies['GET /calls/group/g1/status'] = {};
  const hangUp = vi.fn();
  const end = MicrophoneArbiter.begin('call', { hangUp });
  await inviteToGroup();
  await screen.press(texts.groups.incomingCall.join);
  expect(hangUp).toHaveBeenCalledOnce();
  end();
});

it('answers one of two groups with a double click; the other waits silently', async () => {
  service.replies['GET /calls/group/h1/status'] = {};
  await inviteToGroup('g');
  await inviteToGroup('h');
  const { join, decline } = texts.groups.incomingCall;
  await screen.press(join);
  await screen.pressAgain(join);
  expect(open.mock.calls).toMatchObject([[{ groupId: 'h' }]]);
  expect([screen.findAll(join).length, ringtoneService.isRinging()]).toEqual([1, false]);
  await act(async () => windowClosed());
  expect(ringtoneService.isRinging()).toBe(true);
  await screen.press(decline);
});

it('lets somebody into the call of a group without their camera', async () => {
  service.replies['GET /calls/group/g1/status'] = {};
  await inviteToGroup();
  await screen.press(texts.call.videoOff);
  await screen.press(texts.groups.incomingCall.join);
  expect(open.mock.lastCall?.[0]).toMatchObject({
    initialMicEnabled: true,
    initialCameraEnabled: false,
  });
});

it('goes on ringing for a group when a call ends that this window does not have', async () => {
  await inviteToGroup();
  await hear('call_ended', { call_session_id: 'other' });
  expect(ringtoneService.isRinging()).toBe(true);
  await screen.press(texts.groups.incomingCall.decline);
  expect(ringtoneService.isRinging()).toBe(false);
});

it('goes on sounding when a second call rings beside the first', async () => {
  vi.useFakeTimers();
  await hear('incoming_call', FROM_BEN);
  await inviteToGroup();
  sound.mockClear();
  await act(() => vi.advanceTimersByTimeAsync(3000));
  expect(sound).toHaveBeenCalled();
});

it('rings a minute for a group whose call nobody ends', async () => {
  vi.useFakeTimers();
  await inviteToGroup();
  await act(() => vi.advanceTimersByTimeAsync(59_000));
  expect(ringtoneService.isRinging()).toBe(true);
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(ringtoneService.isRinging()).toBe(false);
});

it('falls silent when it is declined, or when the caller gives up', async () => {
  await hear('incoming_call', FROM_BEN);
  await hear('call_ended', { call_session_id: 'other' });
  expect(ringtoneService.isRinging()).toBe(true);
  await hear('call_ended', { call_session_id: 'S1' });
  expect([ringtoneService.isRinging(), callStore.getState().callState]).toEqual([false, 'idle']);
  await hear('incoming_call', { ...FROM_BEN, call_session_id: 's2' });
  await screen.press(incomingCall.decline);
  expect(ringtoneService.isRinging()).toBe(false);
  expect(service.requests.at(-1)?.body).toMatchObject({ reason: 'rejected' });
});

it('covers what the person is doing while a video call rings, and gives it back', async () => {
  const place = screen.container.innerHTML;
  await hear('incoming_video_call', FROM_BEN);
  expect(screen.text()).toContain(incomingCall.incomingVideoCall);
  await screen.press(incomingCall.decline);
  expect(screen.container.innerHTML).toBe(place);
  await hear('incoming_video_call', { ...FROM_BEN, call_session_id: 's2' });
  await screen.press(incomingCall.accept);
  expect(open.mock.lastCall?.[0]).toMatchObject({ type: 'video', callSessionId: 's2' });
  expect(screen.container.innerHTML).toBe(place);
});

it('shows the number of a telephone, and hides a hidden one', async () => {
  const call = { ...FROM_BEN, kind: 'phone_number', line: { id: 7, number: '+34912345678' } };
  await hear('incoming_call', { ...call, caller: { phone: '+4915112345678' } });
  expect(screen.text()).toContain('+49 151 123 456 78');
  expect(screen.text()).toContain('+34 912 345 678');
  await hear('call_ended', { call_session_id: 's1' });
  await hear('incoming_call', { ...call, call_session_id: 's2' });
  expect(screen.text()).toContain(incomingCall.hiddenNumber);
});
