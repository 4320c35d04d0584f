import { act, type ComponentType, type ReactNode, StrictMode } from 'react';
import { Route, Routes } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../locales/es.json';
import {
  CallHistoryScreen,
  CallScreen,
  callStore,
  GroupCallScreen,
  loadParticipantWindow,
  VideoCallScreen,
} from '../calls';
import { fakeCallWindow } from '../calls/testing/fakeCallWindow';
import { i18nReady } from '../core/language';
import { AuthStore, markTokenRestored } from '../core/session';
import {
  fakeMicrophone,
  fakePower,
  fakeService,
  openScreen,
  render,
  signInAs,
} from '../core/testing';
import { PhoneNumbersScreen } from '../phone';
import { type RoomSession, RoomView } from '../rooms';
import { FakeRoom } from '../rooms/testing/fakeRoom';
import { MeetingsService } from '../store';
import { CallWindow } from './windows/CallWindow';

vi.mock('livekit-client', () => ({ Room: FakeRoom }));
vi.mock('../core/allowList', () => ({ isAllowListedAccount: () => true }));

const URL = 'wss://localhost:7443';
const MICROPHONE = { kind: 'audioinput', deviceId: 'own' };
const SESSION = {
  livekitUrl: URL,
  roomName: 'r',
  token: 'key',
  myIdentity: 'me',
  listenLanguage: 'es',
  people: [],
  participants: [],
} as unknown as RoomSession;

const CALL = {
  callType: 'audio',
  callDirection: 'outgoing',
  callSessionId: 's1',
  calleeId: 'ben',
  liveKitToken: 'key',
  liveKitRoomUrl: URL,
} as const;

type Screen = Awaited<ReturnType<typeof openScreen>>;

let screen: Screen;
let service: ReturnType<typeof fakeService>;
let callWindow: ReturnType<typeof fakeCallWindow>;
const power = fakePower();
let toggleMute: Set<() => void>;
let isSilent: boolean;
let devices: object[];

const show = async (element: ReactNode) => {
  screen = await openScreen(element, StrictMode);
};
const showAt = (Page: ComponentType, state: object) =>
  show(
    <Routes location={{ pathname: '/here', state }}>
      <Route path="*" element={<Page />} />
    </Routes>,
  );
const listenIn = (listeners: Set<() => void>) => (listener: () => void) => {
  listeners.add(listener);
  return () => listeners.delete(listener);
};
const tell = (listeners: Set<() => void>) =>
  act(async () => {
    for (const listener of [...listeners]) listener();
  });

interface Kind {
  enter(): Promise<unknown>;
  /** Absent where there is no button for the microphone. */
  mute?(): Promise<unknown>;
}

const KINDS: Record<string, Kind> = {
  'an audio call': {
    async enter() {
      callStore.setState({ ...CALL, callState: 'connected' });
      await show(<CallScreen />);
    },
    mute: () => screen.press(texts.call.mute),
  },
  'a video call': {
    enter: () =>
      showAt(VideoCallScreen, {
        callSessionId: 's1',
        token: 'key',
        livekitUrl: URL,
        otherUser: { username: 'ben' },
      }),
    mute: () => screen.press(texts.call.mute),
  },
  'the call of a group': {
    enter: () => showAt(GroupCallScreen, { groupId: 'g1', groupName: 'Viaje' }),
    mute: () => screen.press(texts.call.mute),
  },
  'a meeting': {
    enter: () =>
      show(
        <RoomView
          session={SESSION}
          title="Plan"
          listenLanguage="es"
          spokenLanguage="es"
          voiceGender="female"
          onSpokenLanguageChange={() => {}}
          onListenLanguageChange={async () => true}
          onVoiceGenderChange={() => {}}
          onLeave={() => {}}
        />,
      ),
    mute: () => screen.press(texts.meetings.prejoin.microphone),
  },
  'a talk of two at one computer': {
    async enter() {
      const { ParticipantWindow } = await loadParticipantWindow();
      await show(<ParticipantWindow />);
    },
    mute: () => tell(toggleMute),
  },
  'a call to a telephone': {
    async enter() {
      await show(<PhoneNumbersScreen />);
      await screen.type(texts.phoneNumbers.call.to, '+33639980001');
      const button = await vi.waitUntil(() => {
        const last = screen.findAll(texts.phoneNumbers.call.call).at(-1);
        return last?.disabled === false && last;
      });
      await act(async () => button.click());
    },
  },
  'a call with the assistant': {
    async enter() {
      await show(<CallHistoryScreen />);
      await screen.press(texts.aiCall.call);
    },
  },
};

beforeAll(() => i18nReady);
beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  markTokenRestored();
  signInAs('ana');
  AuthStore.setState(({ user }) => ({ user: user && { ...user, preferredLanguage: 'es' } }));
  MeetingsService.start({ kind: 'mock' } as never);
  fakeMicrophone();
  devices = [MICROPHONE];
  Object.assign(navigator.mediaDevices, { enumerateDevices: async () => devices });
  toggleMute = new Set();
  isSilent = false;
  callWindow = fakeCallWindow();
  vi.stubGlobal('desktopApi', {
    callWindow,
    pantallaDespierta: async () => true,
    showNotification: async ({ body }: { body: string }) => {
      isSilent ||= body === texts.call.microphoneFailed;
    },
    system: power.system,
    localTranslationWindow: {
      onToggleMute: listenIn(toggleMute),
      onEndSession: () => () => {},
      getParticipantData: async () => ({
        participantNumber: 1,
        token: 'key',
        livekitUrl: URL,
        language: 'es',
        inputDeviceId: 'own',
      }),
      sendParticipantStatus: () => {},
    },
  });
  service = fakeService();
  const data = (value: unknown) => ({ body: { data: value } });
  Object.assign(service.replies, {
    'POST /calls/group/join': {
      body: { call_session: { id: 's1' }, caller_token: 'key', livekit_url: URL },
    },
    'GET /calls/group/s1/status': {},
    'GET /calls/history': { body: { calls: [] } },
    'POST /ai-calls': { body: { call: { room: 'r', token: 'key', url: URL } } },
    'GET /phone-calls/setup': data({
      steps: [{ id: 'phone_code', state: 'done' }],
      can: { call_phones: true },
    }),
    'GET /phone-calls/destination': data({ allowed: true }),
    'POST /phone-calls': data({ room: 'r', token: 'key', url: URL }),
  });
});
afterEach(async () => {
  await screen?.unmount();
  callStore.getState().resetCall();
  callWindow.vanish();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  FakeRoom.opened.length = 0;
});

const room = () => FakeRoom.opened.at(-1) as FakeRoom;
const isHeard = (wanted: boolean) =>
  act(() =>
    vi.waitFor(
      () => expect(room()?.localParticipant.onAir.includes('audio') ?? false).toBe(wanted),
      4000,
    ),
  );

/** The client takes everything out of the room, and sends it again unless the line breaks once more. */
async function reconnect(meanwhile: () => unknown): Promise<void> {
  const { localParticipant: me } = room();
  await act(async () => {
    room().state = 'reconnecting';
    room().emit('reconnecting');
    me.trackPublications.clear();
  });
  await meanwhile();
  await act(async () => {
    room().state = 'connected';
    room().emit('reconnected');
  });
}

interface Situation {
  happens(kind: Kind): Promise<unknown>;
  isHeard: boolean;
  /** The person is told. */
  isTold?: true;
}

const SITUATIONS: Record<string, Situation> = {
  'who has closed the laptop': {
    happens: () => act(async () => power.fallAsleep()),
    isHeard: false,
  },
  'whose voice a reconnection has lost': {
    happens: () => reconnect(() => {}),
    isHeard: true,
  },
  'who mutes just as the line comes back': {
    happens: ({ mute }) =>
      reconnect(async () => {
        await mute?.();
        await room().localParticipant.setMicrophoneEnabled(true);
      }),
    isHeard: false,
  },
  'whose headset has switched itself off': {
    async happens() {
      devices = [];
    },
    isHeard: false,
    isTold: true,
  },
};

it.each(
  Object.entries(KINDS).flatMap(([name, kind]) =>
    Object.entries(SITUATIONS)
      .filter(([what]) => kind.mute || !what.includes('mutes'))
      .map(([what, situation]) => [name, what, kind, situation] as const),
  ),
)('%s, for %s', async (_name, _what, kind, { happens, isHeard: wanted, isTold }) => {
  // The line breaks while the person enters.
  const broken = Object.assign(new Error(), { name: 'ConnectionError', reasonName: 'WebSocket' });
  vi.spyOn(FakeRoom.prototype, 'connect').mockRejectedValueOnce(broken);
  await kind.enter();
  await isHeard(true);
  await happens(kind);
  await isHeard(wanted);
  const words = [texts.call.microphoneFailed, texts.meetings.room.micUnavailable];
  const isToldHere = () => isSilent || words.some((text) => screen.text().includes(text));
  if (isTold) await act(() => vi.waitFor(() => expect(isToldHere()).toBe(true)));
});

it('hears nobody who has muted themselves while it rang', async () => {
  callStore.setState({ ...CALL, callState: 'ringing' });
  await show(<CallScreen />);
  await screen.press(texts.call.mute);
  const open = vi.spyOn(FakeRoom.prototype, 'connect');
  await act(async () => callStore.setState({ callState: 'connected' }));
  await act(() => vi.waitFor(() => expect(open).toHaveBeenCalledOnce()));
  await screen.press(texts.call.unmute);
  await isHeard(true);
  await screen.press(texts.call.mute);
  await isHeard(false);
});

const RECORD = {
  callSessionId: 's1',
  roomName: 'r',
  liveKitToken: 'key',
  liveKitRoomUrl: URL,
  callDirection: 'incoming',
  remoteUserId: 'ben',
  remoteUsername: 'ben',
  groupId: 'g1',
};

it.each([
  ['an audio call', { type: 'audio' }],
  ['a video call', { type: 'video' }],
  ['a video call that it had placed itself', { type: 'video', callSessionId: '' }],
  ['the call of a group', { type: 'group' }],
])('brings a page that crashed back into %s with microphone and camera off', async (_kind, own) => {
  Object.assign(callWindow, { getData: async () => ({ ...RECORD, ...own, isReturn: true }) });
  const placed = { id: 's1', outgoing: true, status: 'active', with: { id: 'ben' } };
  service.replies['GET /calls/history'] = { body: { calls: [placed] } };
  const answered = { status: 'active', caller_token: 'key', livekit_url: URL };
  service.replies['GET /calls/status/s1'] = { body: { call: answered } };
  vi.spyOn(AuthStore.getState(), 'validateSession').mockResolvedValue(true);
  const { container, unmount } = await render(<CallWindow />);
  const unmute = () => container.querySelector<HTMLElement>(`[aria-label="${texts.call.unmute}"]`);
  await act(() => vi.waitFor(() => expect(room()?.state).toBe('connected'), 4000));
  await act(() => vi.waitFor(() => expect(unmute()).toBeTruthy(), 4000));
  expect(room().localParticipant.onAir).toEqual([]);
  expect(service.count('POST /calls/initiate')).toBe(0);
  await act(async () => unmute()?.click());
  await isHeard(true);
  await unmount();
});
