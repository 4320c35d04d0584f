import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import type { MeetingRecord, MeetingsAdapter } from '../../core/meetings';
import { markTokenRestored } from '../../core/session';
import { messagingSocketService } from '../../core/sockets';
import { type OpenedScreen, openScreen, signInAs } from '../../core/testing';
import { MeetingsService } from '../../store';
import { forgetMeetingsStore, MeetingsStore } from '../store';
import { MeetingDetailsScreen } from './MeetingDetailsScreen';

const { actions, details, share, errors, rsvp } = texts.meetings;
const START = new Date(2099, 2, 3, 10).getTime();
const MINUTE = 60_000;

const service = {
  kind: 'mock',
  getMeeting: vi.fn<MeetingsAdapter['getMeeting']>(),
  getPublicInfo: vi.fn<MeetingsAdapter['getPublicInfo']>(),
  cancelMeeting: vi.fn<MeetingsAdapter['cancelMeeting']>(),
  regeneratePasscode: vi.fn<MeetingsAdapter['regeneratePasscode']>(),
  getSubtitles: vi.fn<MeetingsAdapter['getSubtitles']>(),
  setRsvp: vi.fn<MeetingsAdapter['setRsvp']>(),
};
const meeting = {
  id: '',
  title: 'Equipo',
  organizerUserId: 'ana',
  startsAt: START,
  endsAt: START + 30 * MINUTE,
  status: 'scheduled',
  joinCode: '439812007',
  joinUrl: 'https://meet.example/j/439812007',
  guestsAllowed: true,
  participants: [],
} as unknown as MeetingRecord;

let screen: OpenedScreen;
const copied = vi.fn(async (_text: string) => true);

beforeAll(async () => {
  markTokenRestored();
  await i18nReady;
});

beforeEach(async () => {
  vi.stubGlobal('desktopApi', { writeClipboard: copied });
  // Nothing is kept of what is said.
  vi.stubGlobal('fetch', async () => Response.json({}));
  service.getSubtitles.mockResolvedValue({ success: false });
  service.getMeeting.mockResolvedValue({ success: false });
  const publicInfo = { requiresPasscode: true };
  service.getPublicInfo.mockResolvedValue({ success: true, data: publicInfo as never });
  MeetingsService.start(service as never);
  vi.spyOn(messagingSocketService, 'on');
  signInAs('ana');
  MeetingsStore.setState({ meetings: [meeting] });
  screen = await openScreen(<MeetingDetailsScreen />);
});

afterEach(async () => {
  await screen.unmount();
  forgetMeetingsStore();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  vi.mocked(messagingSocketService.on).mockRestore();
});

it('shows what was changed while the line was down', async () => {
  const data = { ...meeting, title: 'Equipo rojo' };
  service.getMeeting.mockResolvedValue({ success: true, data });
  const connected = vi.mocked(messagingSocketService.on).mock.calls;
  await act(async () => {
    for (const [event, listener] of connected) if (event === 'connect') listener({} as never);
  });
  await screen.reads('Equipo rojo');
});

it('copies an invitation that tells all that its reader needs', async () => {
  expect(screen.text()).toContain(share.passcodeNotHere);
  service.regeneratePasscode.mockResolvedValue({ success: true, data: 'K7M2QF' });
  await screen.press(share.regenerate);
  expect(screen.text()).not.toContain(share.passcodeNotHere);
  await screen.press(share.copyAll);
  expect(copied.mock.lastCall?.[0].split('\n')).toEqual([
    'Equipo',
    'Martes, 3 de marzo',
    expect.stringMatching(/^10:00 – 10:30 \(\S+\)$/),
    '',
    share.joinLine,
    meeting.joinUrl,
    '',
    `${share.code}: 439 812 007`,
    `${share.passcode}: K7M2QF`,
  ]);
  // The link, the code and the passcode, in this order.
  await act(async () => screen.findAll(share.copy)[1]?.click());
  expect(copied).toHaveBeenLastCalledWith('439812007');
});

it.each([
  ['the service cancels it', { success: true }],
  ['it is gone already', { success: false, error: 'NOT_FOUND' }],
])('asks before it cancels, stays when that is refused, and leaves when %s', async (_name, end) => {
  service.cancelMeeting.mockResolvedValueOnce({ success: false });
  const cancel = async () => {
    await screen.press(actions.cancel);
    expect(screen.text()).toContain(details.cancelMessage);
    await act(async () => screen.findAll(actions.cancel).at(-1)?.click());
  };
  await cancel();
  await screen.reads(errors.cancelFailed);
  service.cancelMeeting.mockResolvedValueOnce(end);
  await cancel();
  await screen.reads('/meetings ');
});

it('keeps what was said of a meeting that was cancelled after it', async () => {
  const { transcript } = texts.meetings;
  const show = (fields: Partial<MeetingRecord>) =>
    act(async () => MeetingsStore.setState({ meetings: [{ ...meeting, ...fields }] }));
  let kept = { acta_enabled: true, available: false, formats: [] as string[] };
  vi.stubGlobal('fetch', async () => Response.json({ data: kept }));
  await show({ status: 'ended', startsAt: 1 });
  await screen.reads(transcript.nothingSaved);
  kept = { ...kept, available: true, formats: ['txt'] };
  const connected = vi.mocked(messagingSocketService.on).mock.calls;
  await act(async () => {
    for (const [event, listener] of connected) if (event === 'connect') listener({} as never);
  });
  await screen.reads(transcript.title);
  await show({ status: 'cancelled', startsAt: 1 });
  expect(screen.findAll('TXT')).toHaveLength(1);
  expect(screen.text()).not.toContain(texts.call.subtitles.title);
});

it('lets those who are invited answer, and tells who comes', async () => {
  const people = [
    { key: 'ana', userId: 'ana', role: 'organizer', email: 'ana@x.example' },
    { key: 'e', email: 'eva@x.example', role: 'attendee', rsvp: 'declined' },
    { key: 'x', role: 'attendee' },
  ] as MeetingRecord['participants'];
  await act(async () => {
    MeetingsStore.setState({
      meetings: [
        { ...meeting, organizerUserId: 'ben', participants: people, timezone: 'Asia/Tokyo' },
      ],
    });
  });
  const rows = [...screen.container.querySelectorAll('.meeting-participant')];
  expect(rows.map((row) => row.textContent)).toEqual([
    `Aana${details.organizer}`,
    `Eeva@x.example${details.externalGuest}${rsvp.declined}`,
    `?${details.unknownParticipant}`,
  ]);
  expect(screen.text()).toContain('Asia/Tokyo: ');
  expect(screen.findAll(actions.cancel)).toEqual([]);

  const isPressed = () => screen.find(rsvp.accepted).getAttribute('aria-pressed');
  service.setRsvp.mockResolvedValueOnce({ success: true });
  await screen.press(rsvp.accepted);
  expect(isPressed()).toBe('true');
  service.setRsvp.mockResolvedValueOnce({ success: false });
  await screen.press(rsvp.declined);
  await screen.reads(errors.rsvpFailed);
  expect(isPressed()).toBe('true');
});
