import { act } from 'react';
import { MemoryRouter, Route, Routes, useLocation, useNavigate } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, type Mock, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import type { MeetingRecord, MeetingsAdapter } from '../../core/meetings';
import { AuthStore, type UserRecord } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { type OpenedScreen, openScreen, render } from '../../core/testing';
import type { RoomViewProps } from '../../rooms';
import { MeetingsService } from '../../store';
import { forgetMeetingsStore, MeetingsStore } from '../store';
import { MeetingRoomScreen } from './MeetingRoomScreen';
import type { MeetingWindowEntry } from './roomEntry';

const { room: words } = texts.meetings;

/** What the screen tells the room, which itself needs a media server. */
let room: RoomViewProps;
vi.mock('../../rooms', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  RoomView(props: RoomViewProps) {
    room = props;
    return props.overlay;
  },
}));

const service = {
  kind: 'mock',
  declareLanguage: vi.fn<MeetingsAdapter['declareLanguage']>(),
  setListenLanguage: vi.fn<MeetingsAdapter['setListenLanguage']>(),
  updateMeeting: vi.fn<MeetingsAdapter['updateMeeting']>(),
  leaveMeeting: vi.fn<MeetingsAdapter['leaveMeeting']>(),
  getLobby: vi.fn<MeetingsAdapter['getLobby']>(),
};
const entry = {
  meetingId: 'm1',
  spokenLanguage: 'es',
  listenLanguage: 'es',
  session: {
    token: 't',
    roomName: 'meeting_439812007',
    isModerator: false,
    translationEnabled: true,
    participants: [{ identity: 'ben', displayName: 'Ben' }],
  },
} as MeetingWindowEntry;
const meeting = { id: 'm1', title: 'Equipo', translationEnabled: true } as MeetingRecord;

const onLeave = vi.fn();
let listeners: Map<string, (payload: unknown) => void>;
let screen: OpenedScreen;

const open = async (fields: Partial<MeetingRecord> = {}, fromWindow = entry) => {
  MeetingsStore.setState({ meetings: [{ ...meeting, ...fields }] });
  screen = await openScreen(<MeetingRoomScreen fromWindow={fromWindow} onLeave={onLeave} />);
};
const tell = (event: string, payload: object) =>
  act(async () => listeners.get(event)?.({ meeting_id: 'm1', ...payload }));

function Elsewhere() {
  const navigate = useNavigate();
  const { pathname } = useLocation();
  return (
    <button type="button" onClick={() => navigate(-1)}>
      {pathname}
    </button>
  );
}

beforeAll(async () => void (await i18nReady));

beforeEach(() => {
  listeners = new Map();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(messagingSocketService, 'on').mockImplementation((event, listener) => {
    listeners.set(event, listener as never);
  });
  const { kind: _kind, ...operations } = service;
  for (const operation of Object.values(operations) as Mock[]) {
    operation.mockResolvedValue({ success: true });
  }
  MeetingsService.start(service as never);
  AuthStore.setState({ user: { id: 'ana', voiceGender: 'female' } as UserRecord });
});

afterEach(async () => {
  await screen?.unmount();
  forgetMeetingsStore();
  vi.restoreAllMocks();
  vi.clearAllMocks();
});

it('tells the translator what the person speaks, again after each change and each loss', async () => {
  await open();
  await act(async () => room.onReconnected?.());
  service.declareLanguage.mockResolvedValueOnce({ success: false });
  await act(async () => room.onSpokenLanguageChange('fr'));
  expect(screen.text()).toContain(words.declareFailed);
  await act(async () => room.onVoiceGenderChange('male'));
  expect(screen.text()).toBe('');
  expect(service.declareLanguage.mock.calls.map((call) => call.slice(0, 3))).toEqual([
    ['m1', 'es', 'female'],
    ['m1', 'es', 'female'],
    ['m1', 'fr', 'female'],
    ['m1', 'fr', 'male'],
  ]);
});

it('declares nothing while the meeting is not translated', async () => {
  await open({ translationEnabled: false });
  expect(service.declareLanguage).not.toHaveBeenCalled();
  await act(async () => MeetingsStore.setState({ meetings: [meeting] }));
  expect(service.declareLanguage).toHaveBeenCalledOnce();
});

it('knows the people as the service tells of them, and whose translation fails', async () => {
  await open();
  const eva = { participant_identity: 'eva', display_name: 'Eva', language: 'de' };
  await tell('meeting_participant_joined', eva);
  await tell('meeting_participant_joined', { ...eva, meeting_id: 'm2', display_name: 'Other' });
  expect([...(room.participantNames ?? [])]).toEqual([
    ['ben', 'Ben'],
    ['eva', 'Eva'],
  ]);
  expect([...(room.knownLanguages ?? [])]).toEqual([['eva', 'de']]);

  await tell('meeting_translation_status', { ...eva, ok: false, reason: 'busy' });
  expect(screen.text()).toBe(words.translationFailed);
  await tell('meeting_translation_status', { ...eva, ok: false, reason: 'unsupported_language' });
  expect(screen.text()).toBe(words.unsupportedLanguage);
  await tell('meeting_translation_status', { ...eva, ok: true });
  expect(screen.text()).toBe('');
});

it('gives the room its way back when the service refuses a language to listen in', async () => {
  await open();
  await room.onListenLanguageChange('fr');
  expect(service.setListenLanguage.mock.lastCall?.slice(0, 2)).toEqual(['439812007', 'fr']);
  service.setListenLanguage.mockResolvedValueOnce({ success: false, error: 'IN_LOBBY' });
  expect(await room.onListenLanguageChange('de')).toBe(false);
  service.setListenLanguage.mockResolvedValueOnce({ success: false, unanswered: true });
  expect(await room.onListenLanguageChange('de')).toBeUndefined();
});

it('lets those switch the translation who may, and watch the door who lead', async () => {
  await open();
  expect(room.onTranslationEnabledChange).toBeUndefined();
  expect(service.getLobby).not.toHaveBeenCalled();
  await act(async () =>
    MeetingsStore.setState({ meetings: [{ ...meeting, organizerUserId: 'ana' }] }),
  );
  expect(service.getLobby).toHaveBeenCalledWith('m1');
  await act(async () =>
    MeetingsStore.setState({ meetings: [{ ...meeting, translationControl: 'everyone' }] }),
  );
  service.updateMeeting.mockResolvedValueOnce({ success: false, error: 'OFFLINE' });
  await act(async () => {
    await expect(room.onTranslationEnabledChange?.(false)).rejects.toThrow('UPDATE_FAILED');
  });
  expect(service.updateMeeting).toHaveBeenCalledWith('m1', { translationEnabled: false });
});

it('lets somebody switch the translation who has come to lead the meeting', async () => {
  const session = { ...entry.session, myRole: 'attendee', canToggleTranslation: false } as const;
  await open({ translationControl: 'organizer' }, { ...entry, session });
  expect(room.onTranslationEnabledChange).toBeUndefined();
  await act(async () => room.onRoleChange?.('copresenter'));
  expect(room.onTranslationEnabledChange).toBeDefined();
  await act(async () => room.onRoleChange?.('attendee'));
  expect(room.onTranslationEnabledChange).toBeUndefined();
});

it('is not where the way back leads after it', async () => {
  const { container, unmount } = await render(
    <MemoryRouter
      initialEntries={['/meetings', { pathname: '/meetings/m1/room', state: entry }]}
      initialIndex={1}
    >
      <Routes>
        <Route path="/meetings/:meetingId/room" element={<MeetingRoomScreen />} />
        <Route path="*" element={<Elsewhere />} />
      </Routes>
    </MemoryRouter>,
  );
  await act(async () => room.onLeave());
  expect(container.textContent).toBe('/meetings/m1');
  await act(async () => container.querySelector('button')?.click());
  expect(container.textContent).toBe('/meetings');
  await unmount();
});

it.each([
  ['tells the service that somebody leaves', undefined, 1],
  ['leaves who came in from elsewhere in the meeting', { replaced: true }, 0],
] as const)('%s', async (_name, how, requests) => {
  service.leaveMeeting.mockReturnValue(new Promise(() => {}));
  await open();
  room.onLeave(how);
  expect(service.leaveMeeting).toHaveBeenCalledTimes(requests);
  // Whether the service answers or not.
  expect(onLeave).toHaveBeenCalledOnce();
});
