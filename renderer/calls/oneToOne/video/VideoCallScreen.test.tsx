import { act, StrictMode } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { create } from 'zustand';
import texts from '../../../../locales/es.json';
import { i18nReady } from '../../../core/language';
import { markTokenRestored } from '../../../core/session';
import { type CallEvents, callSocketService } from '../../../core/sockets';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../../core/testing';
import { askForPlace } from '../../../core/windowPlace';
import type { useLiveKitRoom } from '../../../rooms';
import { VideoCallScreen } from '.';
import type { VideoCallRouteState } from './routes';

type Media = ReturnType<typeof useLiveKitRoom>;
type Options = Parameters<typeof useLiveKitRoom>[0];

/** The room, and who is in it. */
const room = vi.hoisted(() => ({ connect: vi.fn(), disconnect: vi.fn(), options: {} as Options }));
const inRoom = create(() => ({ isConnected: false, people: ['ben'] }));
const route = vi.hoisted(() => ({ state: {} as Partial<VideoCallRouteState> }));

vi.mock('react-router', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  useLocation: () => ({ pathname: '/here', state: route.state }),
}));
vi.mock('../../../rooms', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  useLiveKitTracks: () => {},
  VideoView: ({ participantName }: { participantName: string }) => participantName,
  useLiveKitRoom(options: Options) {
    room.options = options;
    const { isConnected, people } = inRoom();
    const remoteParticipants = people.map((identity) => ({ identity }));
    return { ...room, isConnected, remoteParticipants } as unknown as Media;
  },
}));

const closeWindow = vi.fn(async () => ({ success: true }));
let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;

const say = (event: keyof CallEvents, call_session_id = 's1', reason?: string) =>
  act(async () => Reflect.get(callSocketService, 'bus').emit(event, { call_session_id, reason }));
const pass = (timeMs: number) => act(() => vi.advanceTimersByTimeAsync(timeMs));
const leave = (...rest: string[]) =>
  act(async () => {
    room.options.onParticipantDisconnected?.({} as never);
    inRoom.setState({ people: rest });
  });
const open = async (call: Partial<VideoCallRouteState> = {}) => {
  route.state = {
    callSessionId: 's1',
    token: 'key',
    livekitUrl: 'wss://room.invalid',
    otherUser: { username: 'ben' },
    ...call,
  };
  screen = await openScreen(<VideoCallScreen />, StrictMode);
};
const endings = () => [service.count('POST /calls/end'), closeWindow.mock.calls.length];

beforeAll(async () => void (await i18nReady));

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.stubGlobal('desktopApi', {
    pantallaDespierta: async () => true,
    callWindow: { isCallWindow: async () => true, close: closeWindow },
  });
  markTokenRestored();
  signInAs('ana');
  service = fakeService();
  service.replies['POST /calls/end'] = {};
  inRoom.setState({ isConnected: false, people: ['ben'] });
  room.disconnect.mockResolvedValue(undefined);
  room.connect.mockImplementation(async () => {
    inRoom.setState({ isConnected: true });
    return true;
  });
});

afterEach(async () => {
  await screen.unmount();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.restoreAllMocks();
});

it.each([
  ['this person hangs up', () => screen.press(texts.call.endCall)],
  ['the service says so', () => say('video_call_ended')],
  [
    'it had ended before the window listened',
    async () => {
      service.replies['GET /calls/status/s1'] = { body: { call: { status: 'ended' } } };
      await say('connect');
    },
  ],
  ['the room is gone', () => act(async () => room.options.onDisconnected?.())],
  [
    'nobody else is left',
    async () => {
      await leave('translator_r#ben');
      expect(screen.text()).toContain(texts.call.reconnecting);
      await pass(10_000);
    },
  ],
])('ends once when %s', async (_cause, end) => {
  await open({ initialCameraEnabled: false });
  expect(room.connect.mock.calls).toEqual([['wss://room.invalid', 'key']]);
  expect(room.options).toMatchObject({ initialMedia: { microphone: true, camera: false } });
  await say('video_call_ended', 'S1');
  expect(endings()).toEqual([0, 0]);
  await end();
  await say('video_call_ended');
  await leave();
  await pass(3000);
  expect(room.disconnect).toHaveBeenCalled();
  expect(endings()).toEqual([1, 1]);
});

it('says why the service has ended it, though its room is closed before that', async () => {
  await open();
  await act(async () => room.options.onDisconnected?.());
  await pass(500);
  expect(endings()).toEqual([0, 0]);
  await say('video_call_ended', 's1', 'drain_timeout');
  expect(screen.text()).toContain(texts.call.endedReason.serverDraining);
  await pass(1000);
  expect(endings()).toEqual([1, 0]);
  await pass(500);
  expect(endings()).toEqual([1, 1]);
});

it('stays in spite of a call that is accepted meanwhile', async () => {
  await open();
  expect(await act(() => askForPlace('call', () => () => {}))).toBe(false);
  expect(endings()).toEqual([0, 0]);
});

it('waits for somebody who comes back', async () => {
  await open();
  await leave();
  await pass(9000);
  await act(async () => inRoom.setState({ people: ['ben'] }));
  await pass(3000);
  expect(endings()).toEqual([0, 0]);
});

it('leaves nobody alone in a room that can not be joined, and closes once that can be read', async () => {
  room.connect.mockResolvedValue(false);
  await open();
  expect(screen.text()).toContain(texts.call.errors.couldNotStart);
  expect(endings()).toEqual([1, 0]);
  await pass(1500);
  expect(endings()).toEqual([1, 1]);
});

it('closes only when told to after the translator has failed, but turns the camera off at once', async () => {
  await open({ translationEnabled: true, sourceLanguage: 'es', targetLanguage: 'fr' });
  await say('translation_bot_error');
  await say('video_call_ended');
  expect(room.disconnect).toHaveBeenCalled();
  expect(endings()).toEqual([1, 0]);
  expect(screen.text()).toContain('Bot');
  await screen.press(texts.videoCall.goBack);
  expect(endings()).toEqual([1, 1]);
});

it('goes on with a translator that is there, whatever the service forgot to say', async () => {
  await open({ translationEnabled: true, sourceLanguage: 'es', targetLanguage: 'fr' });
  await act(async () => inRoom.setState({ people: ['ben', 'translator_r#ben'] }));
  await pass(30_000);
  expect(endings()).toEqual([0, 0]);
  expect(screen.text()).toContain(texts.call.translationActive);
  await say('call_translation_stopped');
  expect(screen.text()).not.toContain(texts.call.translationActive);
});
