import { act, useImperativeHandle } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import es from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { showErrorNotice } from '../../core/notices';
import { markTokenRestored } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { fakeService, type OpenedScreen, openScreen, type Reply } from '../../core/testing';
import type { SpokenWords } from '../../rooms/entrance';
import { GuestApp } from './GuestApp';
import type { GuestRoomScreenProps } from './room/GuestRoomScreen';

/** What the room does when its meeting is over, or its line is lost. */
let leave: GuestRoomScreenProps['onLeave'];
/** What it says of microphone and camera. */
let tellDevices: GuestRoomScreenProps['onPreferencesChange'];

let said: SpokenWords | null = null;

/** What the room's "I speak and listen" does, and its red button. */
vi.mock('./room/GuestRoomScreen', () => ({
  default: ({ session, guest, ...props }: GuestRoomScreenProps) => {
    leave = props.onLeave;
    tellDevices = props.onPreferencesChange;
    useImperativeHandle(props.words, () => said as SpokenWords);
    const speakGerman = () => {
      props.onPreferencesChange({ spokenLanguage: 'de' });
      void props.onListenLanguageChange('de');
    };
    const hangUp = () => {
      props.onHangUp();
      props.onLeave();
    };
    return (
      <>
        {guest.preferences.micEnabled ? 'audible' : 'silent'}
        <button type="button" onClick={speakGerman}>
          Deutsch
        </button>
        <button type="button" onClick={hangUp}>
          {session.roomName}
        </button>
      </>
    );
  },
}));

const { guest: texts, meetings } = es;
const CODE = '439812007';
const PUBLIC = `GET /scheduled-meetings/by-code/${CODE}/public`;
const JOIN = `POST /scheduled-meetings/by-code/${CODE}/guest-join`;
const TOKEN = 'GET /scheduled-meetings/token';

let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;

beforeAll(async () => {
  markTokenRestored();
  await i18nReady;
});

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(messagingSocketService, 'connect').mockResolvedValue();
  vi.spyOn(messagingSocketService, 'disconnect').mockReturnValue();
  // A phone: no application could be opened there.
  vi.stubGlobal('matchMedia', undefined);
  service = fakeService();
  service.replies[PUBLIC] = ok({ title: 'Plan', starts_at: 0, needs_passcode: true });
  service.replies[TOKEN] = { status: 409, body: { success: false, error: 'IN_LOBBY' } };
  service.replies[JOIN] = ok({
    join: { meeting_id: 'm1', participant_identity: 'g1', in_lobby: true, guest_jwt: 'pass' },
  });
});

afterEach(async () => {
  await screen.unmount();
  sessionStorage.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const ok = (data: object) => ({ body: { success: true, data } });
const letIn = (identity: string, guest_jwt: string) =>
  ok({
    join: {
      meeting_id: 'm1',
      participant_identity: identity,
      room_name: 'the room',
      livekit_url: 'wss://rooms.example',
      tokens: [{ token: 't', language: 'es' }],
      guest_jwt,
    },
  });

async function open(path: string) {
  vi.stubGlobal('location', { href: `https://meet.example${path}` });
  screen = await openScreen(<GuestApp />);
}

async function fillIn(name: string) {
  await screen.reads(texts.yourName);
  await screen.type(texts.yourName, name);
  await screen.press(texts.voiceFemale);
}

/** The page's line to the service, from the service's side. */
const { needs: line } = (
  messagingSocketService as unknown as {
    connection: {
      needs: {
        onConnect(): void;
        onDisconnect(reason: string): void;
        onEvent(event: string, payload: object): void;
      };
    };
  }
).connection;

const pass = (ms: number) => act(async () => void (await vi.advanceTimersByTimeAsync(ms)));
const tell = (event: string, payload: object) => act(async () => line.onEvent(event, payload));

/** The browser's other pages may answer first. */
async function join() {
  await screen.press(texts.join);
  await pass(300);
}

it('asks nobody about an address that is no link', async () => {
  await open('/j/12345');
  await screen.reads(texts.errors.badLink);
  expect(service.requests).toEqual([]);
});

it.each([
  ['no answer', texts.errors.unreachableTitle],
  [{ status: 503 }, texts.errors.unreachableTitle],
  [{ status: 429 }, texts.errors.unreachableTitle],
  [{ status: 404 }, texts.errors.linkNoLongerValidTitle],
  [
    { body: { success: true, data: { title: 'P', guests_allowed: false } } },
    texts.errors.notAllowed,
  ],
] as const)('tells why a link leads nowhere: %j', async (reply, title) => {
  service.replies[PUBLIC] = reply;
  await open(`/j/${CODE}`);
  await screen.reads(title);
});

it('asks again by itself as long as nobody answers, less and less often', async () => {
  service.replies[PUBLIC] = 'no answer';
  await open(`/j/${CODE}`);
  await screen.reads(texts.errors.unreachableTitle);
  for (const pauseMs of [2000, 4000, 8000]) {
    const asked = service.count(PUBLIC);
    await pass(pauseMs - 100);
    expect(service.count(PUBLIC)).toBe(asked);
    await pass(100);
    expect(service.count(PUBLIC)).toBe(asked + 1);
  }
  service.replies[PUBLIC] = { status: 404 };
  await pass(16_000);
  await screen.reads(texts.errors.linkNoLongerValidTitle);
  const asked = service.count(PUBLIC);
  await pass(600_000);
  expect(service.count(PUBLIC)).toBe(asked);
});

it('takes a guest for somebody who speaks what their browser does', async () => {
  vi.stubGlobal('navigator', { languages: ['br-FR', 'fr-FR', 'en'] });
  await open(`/j/${CODE}`);
  await fillIn('Marie');
  await join();
  await screen.reads(texts.lobbyWaiting);
  const joined = service.requests.find(({ call }) => call === JOIN);
  expect(joined?.body).toMatchObject({ spoken_language: 'fr' });
});

it('tells who is early on which day the meeting is', async () => {
  vi.setSystemTime(new Date(2027, 2, 3, 12));
  const startsOn = (day: number) =>
    ok({ title: 'Plan', starts_at: new Date(2027, 2, day, 10).getTime() });
  for (const [day, words] of [
    [3, '10:00'],
    [4, 'jueves, 4 de marzo de 2027, 10:00'],
  ] as const) {
    service.replies[PUBLIC] = startsOn(day);
    await open(`/j/${CODE}`);
    await fillIn('Marie');
    await join();
    await screen.reads(texts.lobbyWaiting);
    expect(screen.container.querySelector('time')?.textContent).toBe(words);
    await screen.unmount();
  }
});

it('lets nobody in without a name and a voice, nor asks who is invited for a passcode', async () => {
  await open(`/j/${CODE}?t=secret&lang=fr`);
  await screen.reads(texts.voiceRequired);
  expect(screen.findAll(meetings.share.passcode)).toEqual([]);
  await fillIn(' Z\u200b\u2800');
  expect(screen.find(texts.join).disabled).toBe(true);
  await screen.type(texts.yourName, ' Zoe ');
  await join();
  await screen.reads(texts.lobbyWaiting);
  const joined = service.requests.find(({ call }) => call === JOIN);
  expect(joined?.body).toEqual({
    display_name: 'Zoe',
    spoken_language: 'fr',
    listen_language: 'fr',
    invite_token: 'secret',
  });
});

it.each([
  ['the invitation is refused', '?t=secr', true],
  ['there is one since the form was opened', '', false],
])('asks for the passcode after all when %s', async (_why, query, needsPasscode) => {
  service.replies[PUBLIC] = ok({ title: 'Plan', needs_passcode: needsPasscode });
  service.replies[JOIN] = { status: 403, body: { success: false, error: 'BAD_PASSCODE' } };
  await open(`/j/${CODE}${query}`);
  await fillIn('Zoe');
  await join();
  await screen.reads(texts.errors.wrongPasscode);
  await screen.type(meetings.share.passcode, 'K7M2QF');
  await join();
  expect(service.requests.at(-1)?.body).toMatchObject({ passcode: 'K7M2QF' });
  service.replies[JOIN] = 'no answer';
  await join();
  await screen.type(meetings.share.passcode, '');
  expect(screen.find(meetings.share.passcode).value).toBe('');
});

it('shows why a join failed, and keeps what was typed', async () => {
  service.replies[JOIN] = { status: 429, body: { success: false, error: 'TOO_MANY_TRIES' } };
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await screen.type(meetings.share.passcode, 'k7m2qf');
  await join();
  await screen.reads(`${texts.errors.tooManyTries} (TOO_MANY_TRIES)`);
  expect(screen.find(meetings.share.passcode).value).toBe('K7M2QF');
});

it('waits for the own answer alone, and starts again with the last choices', async () => {
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.reads(texts.lobbyWaiting);
  await tell('meeting_guest_denied', { meeting_id: 'm1', participant_identity: 'g2' });
  await tell('meeting_ended', { meeting_id: 'm2' });
  expect(screen.text()).toContain(texts.lobbyWaiting);
  await pass(60_000);
  expect(screen.text()).toContain('Llevas 1 minuto esperando.');
  expect(screen.text()).toContain(texts.lobbyStuck);

  await tell('meeting_guest_denied', { meeting_id: 'm1' });
  await screen.press(texts.lobbyRetry);
  expect(screen.find(texts.yourName).value).toBe('Zoe');
  await join();
  await screen.reads(texts.lobbyWaiting);
  await tell('meeting_guest_denied', { meeting_id: 'm1' });
  await tell('meeting_cancelled', { meeting_id: 'm1' });
  expect(screen.text()).toContain(texts.lobbyEnded);
});

it('is let in by either way, changes both languages at once, and says goodbye', async () => {
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.reads(texts.lobbyWaiting);
  const admission = {
    meeting_id: 'm1',
    participant_identity: 'g1',
    room_name: 'the room',
    livekit_url: 'wss://rooms.example',
    tokens: [{ token: 't', language: 'es' }],
    guest_jwt: 'renewed',
  };
  await tell('meeting_guest_admitted', { ...admission, participant_identity: 'g2' });
  expect(screen.text()).toContain(texts.lobbyWaiting);
  service.replies[TOKEN] = ok(admission);
  await pass(5000);
  await screen.reads('the room');

  const asked = vi.spyOn(globalThis, 'fetch');
  await screen.press('Deutsch');
  const [address] = asked.mock.calls[0] ?? [];
  expect(new URL(String(address)).search).toBe(
    `?code=${CODE}&spoken_language=de&listen_language=de`,
  );
  await act(async () => showErrorNotice('The time is up'));
  await screen.press('the room');
  await screen.reads(texts.yourName);
  expect(screen.text()).toContain('The time is up');
  expect(service.requests.at(-1)).toMatchObject({
    call: 'POST /scheduled-meetings/m1/guest-leave',
    authorization: 'Bearer renewed',
  });
});

it.each([
  ['service', () => tell('meeting_ended', { meeting_id: 'm1' })],
  ['room', () => act(async () => leave({ ended: true }))],
])(
  'tells a guest that the meeting is over, and invites them to nothing, when the %s says so',
  async (_who, end) => {
    service.replies[JOIN] = letIn('g1', 'pass');
    await open(`/j/${CODE}`);
    await fillIn('Zoe');
    await join();
    await screen.reads('the room');
    await end();
    expect(screen.text()).toContain(texts.lobbyEnded);
    expect(screen.container.querySelector('button')).toBeNull();
  },
);

it('keeps a guest silent who turned the microphone off while the service was being asked', async () => {
  let answer = (_reply: Reply) => {};
  service.replies[JOIN] = () => new Promise<Reply>((resolve) => (answer = resolve));
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.press(meetings.prejoin.microphone);
  await act(async () => answer(letIn('g1', 'pass')));
  await screen.reads('silent');
});

it('enters silent who looks at something else while they are let in', async () => {
  service.replies[JOIN] = letIn('g1', 'pass');
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  await join();
  await screen.reads('silent');
});

it('opens the devices again as they stood in the room, and after the red button only at a press', async () => {
  const openDevices = vi.fn((_wanted: object) => Promise.reject(new Error('none here')));
  vi.stubGlobal('navigator', { languages: ['es'], mediaDevices: { getUserMedia: openDevices } });
  service.replies[JOIN] = letIn('g1', 'pass');
  const { microphone, camera } = meetings.prejoin;
  const switches = () =>
    [microphone, camera].map((name) => screen.find(name).getAttribute('aria-pressed') === 'true');
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  expect(switches()).toEqual([true, true]);
  await join();
  await screen.reads('the room');
  await act(async () => tellDevices({ micEnabled: false, cameraEnabled: true }));
  await act(async () => leave());
  expect(switches()).toEqual([false, true]);

  await join();
  await screen.reads('the room');
  openDevices.mockClear();
  await screen.press('the room');
  expect(switches()).toEqual([false, false]);
  expect(openDevices).not.toHaveBeenCalled();
  await screen.press(microphone);
  expect(switches()).toEqual([true, false]);
  // The camera's lamp stays dark.
  expect(openDevices.mock.calls).toEqual([[{ audio: true, video: false }]]);
});

it('keeps a guest muted whose phone loads the page anew, until they have hung up', async () => {
  service.replies[JOIN] = letIn('g1', 'pass');
  const isOn = () => screen.find(meetings.prejoin.microphone).getAttribute('aria-pressed');
  const enter = async () => {
    await open(`/j/${CODE}`);
    await screen.reads(texts.yourName);
  };
  await enter();
  await fillIn('Zoe');
  await join();
  await screen.reads('the room');
  await act(async () => tellDevices({ micEnabled: false, cameraEnabled: true }));
  await screen.unmount();
  await enter();
  expect(isOn()).toBe('false');
  await join();
  await screen.reads('the room');
  await screen.press('the room');
  await screen.unmount();
  await enter();
  expect(isOn()).toBe('true');
});

it('lets a guest save for a minute what was said in a meeting that has ended', async () => {
  service.replies[JOIN] = letIn('g1', 'pass');
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.reads('the room');
  await tell('meeting_ended', { meeting_id: 'm1' });
  expect(screen.findAll(es.call.translationPanel.download)).toEqual([]);
  await screen.unmount();

  said = { isSaved: () => false, save: vi.fn() };
  await open(`/j/${CODE}`);
  await join();
  await screen.reads('the room');
  await tell('meeting_ended', { meeting_id: 'm1' });
  await screen.press(es.call.translationPanel.download);
  expect(said.save).toHaveBeenCalledOnce();
  await pass(60_000);
  expect(screen.findAll(es.call.translationPanel.download)).toEqual([]);
  said = null;
});

it('leaves the next guest their own pass when an answer for the one before comes late', async () => {
  service.replies[JOIN] = letIn('g1', 'first');
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.reads('the room');
  let answer = (_reply: Reply) => {};
  service.replies[TOKEN] = () => new Promise<Reply>((resolve) => (answer = resolve));
  await screen.press('Deutsch');
  await screen.press('the room');

  service.replies[JOIN] = letIn('g2', 'second');
  await fillIn('Ana');
  await join();
  await screen.reads('the room');
  await act(async () => answer(ok({ guest_jwt: 'renewed first' })));
  await screen.press('the room');
  await screen.reads(texts.yourName);
  await join();
  await screen.reads('the room');
  const joins = service.requests.filter(({ call }) => call === JOIN);
  expect(joins.at(-1)?.body).toMatchObject({ display_name: 'Ana', guest_jwt: 'second' });
});

it('says so when an admission opens no room', async () => {
  service.replies[TOKEN] = ok({ meeting_id: 'm1', participant_identity: 'g1', tokens: [] });
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.reads(texts.lobbyFailed);
  await screen.press(texts.lobbyTryAgain);
  await screen.reads(texts.yourName);
});

it('leads a waiting guest whose pass lapsed back to the form', async () => {
  await open(`/j/${CODE}`);
  await fillIn('Zoe');
  await join();
  await screen.reads(texts.lobbyWaiting);
  service.replies[TOKEN] = { status: 401, body: { success: false, error: 'TOKEN_EXPIRED' } };
  await pass(5000);
  await screen.reads(texts.yourName);
});

it.each([
  [['no answer', ok({ title: 'Plan' })], texts.yourName],
  [[ok({ title: 'Plan' }), 'no answer'], texts.errors.unreachableTitle],
] as const)(
  'goes by the last look at the meeting when a guest is out again',
  async (looks, words) => {
    await open(`/j/${CODE}`);
    await fillIn('Zoe');
    await join();
    await screen.reads(texts.lobbyWaiting);
    await act(async () => line.onConnect());
    for (const reply of looks) {
      service.replies[PUBLIC] = reply;
      await act(async () => line.onDisconnect('transport close'));
      await act(async () => line.onConnect());
    }
    await tell('meeting_guest_denied', { meeting_id: 'm1' });
    await screen.press(texts.lobbyRetry);
    await screen.reads(words);
  },
);
