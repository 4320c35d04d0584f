import { afterEach, describe, expect, it } from 'vitest';
import { API_HOST, API_HTTP, MEETINGS_WEB_BASE, USER_DATA_KEY } from '../constants';
import {
  toMeetingJoin,
  toMeetingParticipantRecord,
  toMeetingRecord,
  toSubtitlesPolicy,
} from './toMeetingRecords';

const SENT = {
  id: 'm1',
  join_code: '439812007',
  title: 'Equipo',
  organizer_user_id: 'ana',
  starts_at: 100,
  ends_at: 200,
  timezone: 'Europe/Madrid',
};

afterEach(() => localStorage.clear());

describe('a meeting', () => {
  it('of which the service tells little has everything but what must be given', () => {
    expect(toMeetingRecord(SENT)).toStrictEqual({
      id: 'm1',
      joinCode: '439812007',
      title: 'Equipo',
      description: undefined,
      organizerUserId: 'ana',
      organizerName: undefined,
      startsAt: 100,
      endsAt: 200,
      timezone: 'Europe/Madrid',
      recurrence: undefined,
      joinUrl: `${MEETINGS_WEB_BASE}/j/439812007`,
      passcode: undefined,
      passcodeMadeAt: undefined,
      lobbyEnabled: true,
      translationControl: 'organizer',
      guestLanguageControl: undefined,
      chatControl: undefined,
      filesControl: undefined,
      guestsAllowed: true,
      translationEnabled: true,
      linkEnabled: true,
      languages: [],
      status: 'scheduled',
      myRsvp: undefined,
      participants: [],
      chatMessageCount: undefined,
      createdAt: 100,
      updatedAt: 100,
    });
  });

  it.each([
    [{ join_url: '' }, { joinUrl: `${MEETINGS_WEB_BASE}/j/439812007` }],
    [
      { description: '', recurrence: null },
      { description: undefined, recurrence: undefined },
    ],
    [
      { lobby_enabled: null, guests_allowed: 0 },
      { lobbyEnabled: true, guestsAllowed: true },
    ],
    [
      { link_enabled: false, lobby_enabled: false },
      { linkEnabled: false, lobbyEnabled: false },
    ],
    [{ translation_control: 'boss' }, { translationControl: 'organizer' }],
    [{ chat_control: 'boss', files_control: 'anyone' }, { filesControl: 'anyone' }],
    [{ status: 'EN_CURSO', chat_message_count: '7' }, { status: 'live' }],
    [{ my_response: null, my_rsvp: 'acepta' }, { myRsvp: 'accepted' }],
  ])('sent with %j has %j', (fields, expected) => {
    expect(toMeetingRecord({ ...SENT, ...fields })).toMatchObject(expected);
  });

  it('finds in its people who organizes it and what the person replied', () => {
    localStorage.setItem(USER_DATA_KEY, '{"id": "ben"}');
    const people = [
      { user_id: 'ana', display_name: 'Ana', role: 'organizador' },
      { user_id: 'ben', response: 'aceptada' },
    ];
    const sent = { ...SENT, my_response: 'pendiente' };
    expect(toMeetingRecord(sent, people, '1234')).toMatchObject({
      organizerName: 'Ana',
      myRsvp: 'accepted',
      passcode: '1234',
    });
    expect(toMeetingRecord(sent).myRsvp).toBeUndefined();
  });
});

it.each([
  [
    { user_id: '', email: 'eva@example.org' },
    { key: 'eva@example.org', role: 'attendee' },
  ],
  [
    { participant_identity: 'guest_1', language: 'fr' },
    { key: 'guest_1', spokenLanguage: 'fr' },
  ],
  [
    { response: null, rsvp: 'quizá', is_bot: 1 },
    { key: '', rsvp: 'tentative', isBot: false },
  ],
  [{ avatar_url: 'https://elsewhere.example/a.png' }, { avatarUrl: undefined }],
  [{ avatar_url: '/a.png' }, { avatarUrl: `${API_HTTP}${API_HOST}/a.png` }],
])('reads a person sent as %j', (sent, expected) => {
  expect(toMeetingParticipantRecord(sent)).toMatchObject(expected);
});

it('reads a way into the room, with what its tokens leave out', () => {
  const join = {
    meeting_id: 'm1',
    room_name: 'meeting_439812007',
    livekit_url: 'wss://rooms.example',
    guest_jwt: '',
    can_chat: false,
    tokens: [
      { token: 't1', language: 'es' },
      { token: 't2', language: 'en', url_rtc_base: 'wss://near.example', room_name: 'en' },
    ],
  };
  expect(toMeetingJoin(join)).toMatchObject({
    callSessionId: 'meeting_439812007',
    identityKind: 'user',
    inLobby: false,
    canChat: false,
    canAttachFiles: true,
    tokens: [
      { token: 't1', urlRtcBase: 'wss://rooms.example', roomName: 'meeting_439812007' },
      { token: 't2', urlRtcBase: 'wss://near.example', roomName: 'en' },
    ],
    activeParticipants: [],
  });
  expect(toMeetingJoin({ ...join, guest_jwt: 'j', tokens: null })).toMatchObject({
    identityKind: 'guest',
    tokens: [],
  });
});

it('grants of subtitles only what the service says clearly', () => {
  const nothing = {
    subtitles: false,
    translating: false,
    use: 'none',
    can_change: false,
    who_can_change: 'admins_only',
    kept: false,
    account_keeps: 'nothing',
    kept_days: 15,
  };
  expect(toSubtitlesPolicy()).toEqual(nothing);
  const unclear = { subtitles: 'yes', use: 'all', account_keeps: 'all', kept_days: '20' };
  expect(toSubtitlesPolicy(unclear)).toEqual(nothing);
  const clear = { use: 'translate', can_change: true, who_can_change: 'anyone', kept_days: 3 };
  expect(toSubtitlesPolicy(clear)).toEqual({ ...nothing, ...clear });
});
