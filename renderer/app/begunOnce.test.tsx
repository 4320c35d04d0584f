import { act } from 'react';
import { Route, Routes } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../locales/es.json';
import { callContact, callStore, StartingVideoCall } from '../calls';
import { fakeCallWindow } from '../calls/testing/fakeCallWindow';
import { i18nReady } from '../core/language';
import type { MeetingDraft } from '../core/meetings';
import { noticeStore } from '../core/notices';
import { AuthStore, markTokenRestored } from '../core/session';
import {
  fakeMicrophone,
  fakeService,
  type OpenedScreen,
  openScreen,
  type Reply,
  signInAs,
} from '../core/testing';
import { MeetingsStore } from '../meetings';
import type { Contact } from '../people';
import { PhoneNumbersScreen } from '../phone';
import { FakeRoom } from '../rooms/testing/fakeRoom';

vi.mock('livekit-client', () => ({ Room: FakeRoom }));
vi.mock('../core/allowList', () => ({ isAllowListedAccount: () => true }));

const { call, phoneNumbers: phone } = texts;
const BERTA = { userId: 'berta', username: 'berta', preferredLanguage: 'fr' } as Contact;
const LUNCH = { title: 'Lunch', startsAt: Date.now(), endsAt: Date.now() + 3_600_000 };
const ENTRY = { caller_token: 'key', livekit_url: 'wss://localhost:7443', room: 'r', token: 'key' };

const callWindow = { ...fakeCallWindow(), getData: async () => null };
let service: ReturnType<typeof fakeService>;
const isNewMeetingThere = () => MeetingsStore.getState().newestId !== null;
/** What the service has taken on, and nobody has ended. */
let running: Set<string>;
let screen: OpenedScreen;

/** The service has done what it was asked for, and its first answer goes astray. */
const FAULTS: [string, (answer: Reply) => Reply | Promise<Reply>][] = [
  ['is lost', () => 'no answer'],
  ['is replaced by an error on its way', () => ({ status: 502 })],
  ['comes late', (answer) => new Promise((resolve) => setTimeout(() => resolve(answer), 500))],
];

interface Work {
  request: string;
  begin(): Promise<unknown>;
  isThere(): boolean;
}

const WORK: Record<string, Work> = {
  'an audio call': {
    request: 'POST /calls/initiate',
    begin: () => callContact(BERTA, 'audio'),
    isThere: () => callStore.getState().callState === 'ringing',
  },
  'a video call': {
    request: 'POST /calls/initiate',
    async begin() {
      const state = { userId: 'berta', username: 'berta' };
      await open(
        <Routes location={{ pathname: '/here', state }}>
          <Route path="*" element={<StartingVideoCall />} />
        </Routes>,
      );
    },
    // Nobody has answered yet: that is asked once the call has its id.
    isThere: () => service.requests.some((one) => one.call.startsWith('GET /calls/status/')),
  },
  'a call to a telephone': {
    request: 'POST /phone-calls',
    async begin() {
      await open(<PhoneNumbersScreen />);
      await screen.type(phone.call.to, '+33639980001');
      const button = await vi.waitUntil(() => {
        const last = screen.findAll(phone.call.call).at(-1);
        return last?.disabled === false && last;
      });
      await act(async () => button.click());
    },
    isThere: () => screen.text().includes(phone.call.ringing),
  },
  'an order for a number': {
    request: 'POST /phone-numbers',
    async begin() {
      await open(<PhoneNumbersScreen />);
      await screen.press(phone.tabs.mine);
      await screen.reads(phone.list.getOne);
      await screen.press(phone.list.getOne);
      const offer = await vi.waitUntil(() => screen.container.querySelector('.number-offer'));
      await act(async () => (offer as HTMLElement).click());
      const any = await vi.waitUntil(() => screen.container.querySelector('input'));
      await act(async () => any.click());
      await screen.press(phone.continue);
      await screen.press(phone.get.confirm);
    },
    isThere: () => screen.text().includes(phone.get.doneTitle),
  },
  'a meeting': {
    request: 'POST /scheduled-meetings',
    begin: () => MeetingsStore.getState().createMeeting(LUNCH as MeetingDraft),
    isThere: isNewMeetingThere,
  },
  'a meeting that begins at once': {
    request: 'POST /scheduled-meetings/instant',
    begin: () => MeetingsStore.getState().createInstantMeeting(LUNCH.title, {}),
    isThere: isNewMeetingThere,
  },
};

const toMeeting = (id: string) => ({
  id,
  title: LUNCH.title,
  starts_at: LUNCH.startsAt,
  ends_at: LUNCH.endsAt,
  organizer_user_id: 'ana',
  join_code: '123456789',
});
const lastBody = () => service.requests.at(-1)?.body as Record<string, string | undefined>;

async function open(element: React.ReactNode): Promise<void> {
  await screen?.unmount();
  screen = await openScreen(element);
}

beforeEach(async () => {
  await i18nReady;
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  markTokenRestored();
  signInAs('ana');
  AuthStore.setState(({ user }) => ({ user: user && { ...user, preferredLanguage: 'es' } }));
  vi.stubGlobal('desktopApi', { callWindow });
  fakeMicrophone();
  running = new Set();
  service = fakeService();
  const data = (value: unknown) => ({ body: { data: value } });
  Object.assign(service.replies, {
    'GET /calls/history': () => ({
      body: {
        calls: [...running].map((id) => ({
          id,
          outgoing: true,
          status: 'ringing',
          with: { id: 'berta' },
          created_at: new Date().toISOString(),
        })),
      },
    }),
    'POST /calls/end': () => {
      running.delete(lastBody().call_session_id ?? '');
      return {};
    },
    'GET /scheduled-meetings': () => data({ meetings: [...running].map(toMeeting) }),
    'POST /scheduled-meetings/by-code/123456789/join': data({ join: { meeting_id: 'm' } }),
    'GET /phone-calls/setup': data({
      steps: [{ id: 'phone_code', state: 'done' }],
      can: { call_phones: true },
    }),
    'GET /phone-calls/destination': data({ allowed: true }),
    'GET /phone-numbers': data([]),
    'GET /phone-numbers/approvals': data([]),
    'GET /phone-numbers/countries': data([{ country: 'FR', types: [{ type: 'local' }] }]),
    'GET /phone-numbers/available': data([]),
  });
});

afterEach(async () => {
  callWindow.vanish();
  await screen?.unmount();
  callStore.getState().resetCall();
  noticeStore.getState().ocultar();
  MeetingsStore.setState({ meetings: [], newestId: null });
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

it.each(
  Object.entries(WORK).flatMap(([what, work]) =>
    FAULTS.map(([fault, send]) => [what, fault, work, send] as const),
  ),
)('%s comes out once when its answer %s', async (_what, _fault, work, send) => {
  let isFirst = true;
  service.replies[work.request] = () => {
    const key = lastBody().idempotency_key ?? `call ${service.count(work.request)}`;
    running.add(key);
    const session = { call_session: { id: key }, success: true, ...ENTRY };
    const meeting = { meeting: toMeeting(key), join: { meeting_id: key } };
    const number = { id: 1, status: 'ordering' };
    const data = { ...number, ...meeting, ...ENTRY, url: ENTRY.livekit_url };
    const answer = { body: { ...session, data } };
    const way = isFirst ? send : (reply: Reply) => reply;
    isFirst = false;
    return way(answer);
  };
  const hasFailed = () => noticeStore.getState().aviso?.mensaje === call.errors.couldNotStart;
  const begin = async () => {
    noticeStore.getState().ocultar();
    void work.begin();
    await vi.waitUntil(() => work.isThere() || hasFailed(), { timeout: 10_000 });
  };
  await begin();
  if (hasFailed()) {
    // Nothing goes on behind these words, so that the person can press again.
    expect(running.size).toBe(0);
    await begin();
  }
  expect([work.isThere(), running.size]).toEqual([true, 1]);
});
