import { act, type ComponentType, StrictMode } from 'react';
import { MemoryRouter, Route, Routes, useLocation } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { CallWindowRecord } from '../../../bridge';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { noticeStore } from '../../core/notices';
import { markTokenRestored } from '../../core/session';
import { type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { fakeService, render, signInAs } from '../../core/testing';
import { volumeSettingsService } from '../../core/volumes';
import { askForPlace } from '../../core/windowPlace';
import { TRANSCRIPT_TOPIC, VoiceFingerprintStore } from '../../rooms';
import { FakeRoom } from '../../rooms/testing/fakeRoom';
import { GroupInvitation } from '../incoming/GroupInvitation';
import { fakeCallPage } from '../testing/fakeCallPage';
import { fakeCallWindow } from '../testing/fakeCallWindow';
import { callRouteOf } from '../window/callRouteOf';
import { GroupCallScreen, StartingGroupCall, WaitingForGroupCall } from '.';
import { groupCallStore } from './groupCallStore';

vi.mock('livekit-client', () => ({ Room: FakeRoom }));

const JOIN = 'POST /calls/group/join';
const LEAVE = 'POST /calls/group/leave';
const DUPLICATE_IDENTITY = 2;
const BEN = { odoo_id: 'ben', odoo_username: 'Ben' };
const { groups, call } = texts;

const callWindow = fakeCallWindow();
const { open: openWindow, close: closeWindow, vanish: windowClosed } = callWindow;
let service: ReturnType<typeof fakeService>;
let unmount = async () => {};
let container: HTMLElement;

const answerWith = (...active_participants: object[]) => ({
  body: {
    call_session: { id: 's1' },
    caller_token: 'key',
    livekit_url: 'wss://localhost:7443',
    active_participants,
  },
});
const hear = <Name extends keyof MessagingEvents>(event: Name, payload: MessagingEvents[Name]) =>
  act(async () =>
    Reflect.get(messagingSocketService, 'relay').call(messagingSocketService, event, payload),
  );
const press = (name: string) =>
  act(async () => {
    const buttons = [...container.querySelectorAll('button')];
    buttons
      .find((one) => [one.getAttribute('aria-label'), one.textContent].includes(name))
      ?.click();
  });
const reads = (words: string) =>
  act(() => vi.waitFor(() => expect(container.textContent).toContain(words)));
const leaves = (times: number) => vi.waitFor(() => expect(service.count(LEAVE)).toBe(times));

async function open(Screen: ComponentType, more: object = {}) {
  const state = { groupId: 'g1', groupName: 'Viaje', ...more };
  const screen = await render(
    <StrictMode>
      <MemoryRouter initialEntries={[{ pathname: '/waiting-group-call', state }]}>
        <Routes>
          <Route path="/waiting-group-call" element={<Screen />} />
          <Route path="*" element={<Elsewhere />} />
        </Routes>
      </MemoryRouter>
    </StrictMode>,
  );
  ({ unmount, container } = screen);
}

const Elsewhere = () => `at ${useLocation().pathname}`;

async function openCall() {
  await open(GroupCallScreen);
  await reads('Viaje1 participante');
  return FakeRoom.opened[0] as FakeRoom;
}

beforeAll(async () => void (await i18nReady));
beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('desktopApi', {
    pantallaDespierta: async () => true,
    callWindow: { ...callWindow, isCallWindow: async () => true },
  });
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/end-active'] = {};
  service.replies[JOIN] = answerWith();
  service.replies[LEAVE] = {};
  return groupCallStore.getState().setupSocketListeners();
});
afterEach(async () => {
  windowClosed();
  await unmount();
  groupCallStore.getState().resetGroupCall();
  FakeRoom.opened.length = 0;
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

it('hands the call over to its window once somebody comes, and forgets it with the window', async () => {
  await open(WaitingForGroupCall);
  await reads(groups.call.waiting);
  await press(call.videoOff);
  await hear('group_call_participant_joined', { group_id: 'g1', user_id: 'ana' });
  expect(openWindow).not.toHaveBeenCalled();
  await hear('group_call_participant_joined', { group_id: 'g1', user_id: 'ben' });
  expect(openWindow).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({
      type: 'group',
      callSessionId: 's1',
      initialMicEnabled: true,
      initialCameraEnabled: false,
    }),
  );
  await reads('at /');
  expect(groupCallStore.getState().callState).toBe('connected');
  await act(async () => windowClosed());
  expect(groupCallStore.getState().callState).toBe('idle');
  expect(service.count(LEAVE)).toBe(0);
});

it.each([
  ['after the service has answered', false],
  ['before the service has answered', true],
])('leaves the call that is hung up %s', async (_when, isEarly) => {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  service.replies[JOIN] = () => answered.then(() => answerWith());
  if (!isEarly) answer();
  await open(WaitingForGroupCall);
  const state = isEarly ? 'joining' : 'waiting';
  await vi.waitFor(() => expect(groupCallStore.getState().callState).toBe(state));
  await act(async () => {});
  await press(call.hangUp);
  answer();
  await leaves(1);
  expect(container.textContent).toBe('at /');
});

it.each<[string, object, number]>([
  ['somebody has come', { body: { participants: [{ odoo_id: 'ana' }, BEN] } }, 1],
  ['the call has ended', { status: 404 }, 0],
])('finds out after a break that %s', async (_what, reply, windows) => {
  await open(WaitingForGroupCall);
  await vi.waitFor(() => expect(groupCallStore.getState().callState).toBe('waiting'));
  service.replies['GET /calls/group/s1/status'] = reply;
  service.replies['GET /calls/group/s1/participants'] = reply;
  await hear('connect', {});
  await reads('at /');
  expect(openWindow).toHaveBeenCalledTimes(windows);
});

/** The choice of a voice fingerprint, and the wait that follows it. */
function Lobby() {
  return useLocation().state.callSessionId ? <WaitingForGroupCall /> : <StartingGroupCall />;
}

it('asks for the chosen voice also when the window of the call joins', async () => {
  const fingerprint = { id: 'f1', name: 'Ana', isDefault: true, createdAt: '', durationSeconds: 9 };
  VoiceFingerprintStore.setState({ fingerprints: [fingerprint] });
  service.replies[JOIN] = answerWith(BEN);
  service.replies['GET /calls/group/s1/status'] = {};
  await open(Lobby, { voiceFingerprintId: 'f1' });
  await reads('at /');
  const record = openWindow.mock.lastCall?.[0] as CallWindowRecord;
  await unmount();
  await open(GroupCallScreen, callRouteOf(record)?.state);
  await reads('Viaje1 participante');
  const joins = service.requests.filter(({ body }) => Object.hasOwn(Object(body), 'group_id'));
  expect(joins).toMatchObject(joins.map(() => ({ body: { voice_fingerprint_id: 'f1' } })));
  expect(joins).toHaveLength(2);
});

it('says why a group can not be called after the choice of a voice', async () => {
  service.replies[JOIN] = { status: 409, body: { error: 'already have an active call' } };
  await open(Lobby, { voiceFingerprintId: 'f1' });
  await reads('at /');
  const { call_in_progress } = texts.phoneNumbers.errors;
  expect(noticeStore.getState().aviso?.mensaje).toBe(call_in_progress);
});

it('opens no call for somebody who hangs up while its window opens', async () => {
  let opened = (_answer: object) => {};
  openWindow.mockReturnValueOnce(
    new Promise((resolve) => {
      opened = resolve;
    }),
  );
  service.replies[JOIN] = answerWith(BEN);
  await open(WaitingForGroupCall);
  await vi.waitFor(() => expect(openWindow).toHaveBeenCalledOnce());
  await press(call.hangUp);
  opened({ success: true });
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce());
  expect(service.count(LEAVE)).toBe(1);
});

it('leaves the call when its window is busy with another one', async () => {
  await fakeCallPage(async () => false);
  openWindow.mockResolvedValueOnce({ success: true, alreadyOpen: true });
  service.replies[JOIN] = answerWith(BEN);
  await open(WaitingForGroupCall);
  await act(() => leaves(1));
  await reads('at /');
  const { call_in_progress } = texts.phoneNumbers.errors;
  expect(noticeStore.getState().aviso?.mensaje).toBe(call_in_progress);
});

it('stops waiting for one group when the person joins another one, and rings for a third', async () => {
  vi.spyOn(HTMLDialogElement.prototype, 'showModal').mockReturnValue();
  await open(() => (
    <>
      <WaitingForGroupCall />
      <GroupInvitation />
    </>
  ));
  await vi.waitFor(() => expect(groupCallStore.getState().callState).toBe('waiting'));
  const started = { group_id: 'g2', call_session_id: 's2', started_by_user_id: 'ben' };
  await hear('group_call_started', started);
  service.replies['GET /calls/group/s2/status'] = {};
  openWindow.mockImplementationOnce(async () => {
    await hear('group_call_started', { ...started, group_id: 'g3', call_session_id: 's3' });
    return { success: true };
  });
  await press(groups.incomingCall.join);
  await reads('at /');
  await leaves(1);
  expect(service.requests.at(-1)?.body).toEqual({ call_session_id: 's1' });
  expect(openWindow.mock.lastCall?.[0]).toMatchObject({ groupId: 'g2', callSessionId: 's2' });
  expect(groupCallStore.getState()).toMatchObject({
    callState: 'joining',
    groupId: 'g2',
    incomingGroupCall: { groupId: 'g3' },
  });
});

it.each([
  ['stops the ringing of the other devices, too', [], 1],
  ['takes nobody out of a call whom another device has joined', [{ odoo_id: 'ana' }], 0],
])('%s when a call is declined', async (_what, participants, times) => {
  vi.spyOn(HTMLDialogElement.prototype, 'showModal').mockReturnValue();
  await open(GroupInvitation);
  const started = { group_id: 'g2', call_session_id: 's2', started_by_user_id: 'ben' };
  await hear('group_call_started', started);
  const asked = 'GET /calls/group/s2/participants';
  service.replies[asked] = { body: { participants } };
  const before = service.count(asked);
  await press(groups.incomingCall.decline);
  await vi.waitFor(() => expect(service.count(asked)).toBe(before + 1));
  await act(async () => {});
  await leaves(times);
});

it('does not call a group anew for who answers once its call is over', async () => {
  vi.spyOn(HTMLDialogElement.prototype, 'showModal').mockReturnValue();
  await open(GroupInvitation);
  const started = { group_id: 'g2', call_session_id: 's2', started_by_user_id: 'ben' };
  await hear('group_call_started', started);
  service.replies['GET /calls/group/s2/status'] = { status: 404 };
  await press(groups.incomingCall.join);
  const notice = () => noticeStore.getState().aviso?.mensaje;
  await vi.waitFor(() => expect(notice()).toBe(groups.incomingCall.noActiveCall));
  expect(openWindow).not.toHaveBeenCalled();
});

it('calls nobody who accepts a call just as its caller gives up', async () => {
  service.replies['GET /calls/group/s2/status'] = {};
  service.replies[JOIN] = { body: { ...answerWith().body, is_new_call: true } };
  await open(GroupCallScreen, { callSessionId: 's2' });
  await reads(groups.incomingCall.noActiveCall);
  const [left] = service.requests.filter((request) => request.call === LEAVE);
  expect(left?.body).toEqual({ call_session_id: 's1' });
});

it('keeps the window until it has left the call that a late answer lets it into', async () => {
  let answer = () => {};
  service.replies['GET /calls/group/s1/status'] = {};
  service.replies[JOIN] = () =>
    new Promise((resolve) => {
      answer = () => resolve(answerWith());
    });
  await open(GroupCallScreen, { callSessionId: 's1' });
  await vi.waitFor(() => expect(service.count(JOIN)).toBe(1));
  await hear('group_call_ended', { group_id: 'g1', call_session_id: 's1' });
  await reads(call.callEnded);
  expect([closeWindow.mock.calls.length, service.count(LEAVE)]).toEqual([0, 0]);
  await act(async () => answer());
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce());
  expect(service.count(LEAVE)).toBe(1);
});

it('still shows the call of one group when that of another one ends', async () => {
  await open(WaitingForGroupCall);
  await vi.waitFor(() => expect(groupCallStore.getState().callState).toBe('waiting'));
  const started = { group_id: 'g2', call_session_id: 's2', started_by_user_id: 'ben' };
  await hear('group_call_started', started);
  await hear('group_call_ended', { group_id: 'g1', call_session_id: 's1' });
  await reads('at /');
  expect(groupCallStore.getState()).toMatchObject({
    callState: 'idle',
    incomingGroupCall: { groupId: 'g2' },
  });
});

it('names everybody in the call, and leaves it once', async () => {
  service.replies[JOIN] = answerWith(BEN);
  groupCallStore.setState({ groupId: 'g1', callState: 'connected' });
  const room = await openCall();
  await act(async () => {
    for (const identity of ['ben', 'eva', 'translator_ben']) room.join(identity);
  });
  await reads('Viaje3 participantes');
  expect(container.textContent).toContain('Ben');
  expect(container.textContent).not.toContain('eva');
  await press(call.endCall);
  await press(call.endCall);
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce());
  expect([service.count(LEAVE), room.state]).toEqual([1, 'disconnected']);
  expect(groupCallStore.getState().callState).toBe('idle');
});

it('shows who runs the group, and whoever speaks, and keeps each step of a volume', async () => {
  service.replies[JOIN] = { body: { ...answerWith().body, translation_enabled: true } };
  const members = [{ user_id: 'ben', username: 'ben', role: 'admin' }, { user_id: 'eva' }];
  service.replies['GET /groups/g1/members'] = { body: { members } };
  const room = await openCall();
  const others = ['eva', 'ben', ...Array.from({ length: 8 }, (_, at) => `p${at}`)];
  await act(async () => {
    for (const identity of others) room.join(identity).name = `Persona ${identity}`;
  });
  await reads(groups.call.adminBadge);
  const shown = () => container.querySelectorAll('.video-view').length;
  expect([shown(), container.textContent?.includes('Persona p7')]).toEqual([9, false]);
  await act(async () => room.emit('activeSpeakersChanged', [room.remoteParticipants.get('p7')]));
  expect([shown(), container.textContent?.includes('Persona p7')]).toEqual([9, true]);

  await press(call.volumeTranslationDown);
  volumeSettingsService.clearCache();
  expect(volumeSettingsService.loadTranslationVolumeSettings().volumePercent).toBe(95);
});

it.each([
  ['ends for everybody', () => hear('group_call_ended', { call_session_id: 's1' }), 0],
  ['goes on at another device', (room: FakeRoom) => drop(room, DUPLICATE_IDENTITY), 0],
  ['loses its room', (room: FakeRoom) => drop(room, 3), 1],
])('closes when the call %s', async (_how, end, leaveRequests) => {
  const room = await openCall();
  await hear('group_call_ended', { call_session_id: 'other' });
  expect(closeWindow).not.toHaveBeenCalled();
  await end(room);
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce(), { timeout: 8000 });
  await unmount();
  expect(service.count(LEAVE)).toBe(leaveRequests);
});

async function openTranslatedCall() {
  service.replies[JOIN] = { body: { ...answerWith().body, translation_enabled: true } };
  const room = await openCall();
  room.join('ben');
  const said = { type: 'original_transcript', original_text: 'Hola', original_language: 'es' };
  await act(async () => room.receive(said, 'ben', TRANSCRIPT_TOPIC));
  return room;
}

it('closes the window of a call that ended by itself a minute later, if nobody saves what was said', async () => {
  await openTranslatedCall();
  vi.useFakeTimers();
  await hear('group_call_ended', { call_session_id: 's1' });
  await act(() => vi.advanceTimersByTimeAsync(50_000));
  expect(closeWindow).not.toHaveBeenCalled();
  await act(() => vi.advanceTimersByTimeAsync(20_000));
  vi.useRealTimers();
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce());
});

it('keeps what was said in a call that ends by itself until it is saved, or the window closed', async () => {
  const room = await openTranslatedCall();
  await hear('group_call_ended', { call_session_id: 's1' });
  await reads(call.translationPanel.download);
  expect([room.state, closeWindow.mock.calls]).toEqual(['disconnected', []]);
  let saved: Blob | undefined;
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => {
    saved = file as Blob;
    return 'blob:words';
  });
  await press(call.translationPanel.download);
  expect(await saved?.text()).toContain('Hola');
  await press(texts.common.close);
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce());
});

it('shows that the own line is broken, and why the service has ended the call', async () => {
  const room = await openCall();
  await act(async () => room.emit('reconnecting'));
  await reads(texts.meetings.room.reconnecting);
  await act(async () => room.emit('reconnected'));
  await reads('1 participante');
  await drop(room, 3);
  await hear('group_call_ended', { call_session_id: 's1', reason: 'drain_timeout' });
  expect(noticeStore.getState().aviso?.mensaje).toBe(call.endedReason.serverDraining);
  expect(closeWindow).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce(), { timeout: 8000 });
});

it('stays in spite of a call that is accepted meanwhile', async () => {
  await openCall();
  expect(await act(() => askForPlace('call', () => () => {}))).toBe(false);
  expect([service.count(LEAVE), closeWindow.mock.calls.length]).toEqual([0, 0]);
});

it('leaves the call that it joined when the person goes on to another screen', async () => {
  await openCall();
  await unmount();
  await leaves(1);
});

const drop = (room: FakeRoom, reason: number) => act(async () => room.emit('disconnected', reason));

it('says in its own words that the room can not be joined, and takes the person out of the call', async () => {
  service.replies[JOIN] = { body: { ...answerWith().body, livekit_url: 'wss://room.example' } };
  await open(GroupCallScreen);
  await reads('No se ha podido entrar en la llamada');
  await act(() => leaves(1));
  await act(() => vi.waitFor(() => expect(closeWindow).toHaveBeenCalledOnce(), { timeout: 4000 }));
  await act(async () => container.querySelector('button')?.click());
  expect(closeWindow).toHaveBeenCalledTimes(2);
});
