/*
 * Opens the composer as a screen and drives it by its visible texts, with the real meetings store
 * and form code behind it and a fake meetings service. useParams is replaced by a shared object,
 * so openNew and openEdit choose the mode before they open the screen. Most tests set the
 * service's answer, act, and then check what was sent, the notice or the path. Reads of a meeting
 * and its subtitles fail by default, so a test that needs an answer must set it first.
 */
import { act } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { useMessagesStore } from '../../conversations';
import { i18nReady } from '../../core/language';
import type { MeetingDraft, MeetingRecord, MeetingsAdapter } from '../../core/meetings';
import { noticeStore } from '../../core/notices';
import { messagingSocketService } from '../../core/sockets';
import { type OpenedScreen, openScreen } from '../../core/testing';
import { type Contact, ContactsStore } from '../../people';
import { MeetingsService } from '../../store';
import { addDays, startOfDay } from '../dates';
import { forgetMeetingsStore, MeetingsStore, toInputValue } from '../store';
import { MeetingComposer } from './MeetingComposer';
import { newMeetingForm, nextQuarterHour, toMeetingDraft } from './meetingForm';

/**
 * Hoisted, because vi.mock is moved above the imports and its factory must not meet an object that
 * doesn't exist yet. The helpers change the field, not the object.
 */
const params = vi.hoisted(() => ({ meetingId: undefined as string | undefined }));
vi.mock('react-router', async (original) => ({
  ...(await original<object>()),
  useParams: () => params,
}));

const { meetings: words, common, call } = texts;
/**
 * Lies ahead whenever the tests run, which matters because moving a start into the past is
 * refused.
 */
const tomorrow = addDays(startOfDay(Date.now()), 1);
const HOUR = 3_600_000;

const service = {
  kind: 'mock',
  createMeeting: vi.fn<MeetingsAdapter['createMeeting']>(),
  updateMeeting: vi.fn<MeetingsAdapter['updateMeeting']>(),
  getMeeting: vi.fn<MeetingsAdapter['getMeeting']>(),
  getSubtitles: vi.fn<MeetingsAdapter['getSubtitles']>(),
};
/**
 * Lasts 50 minutes, which isn't among the listed durations. Ana organizes it and ben is invited;
 * eva is in the contacts alone.
 */
const meeting = {
  id: 'm1',
  title: 'Equipo',
  organizerUserId: 'ana',
  startsAt: tomorrow + 10 * HOUR,
  endsAt: tomorrow + 10 * HOUR + 50 * 60_000,
  status: 'scheduled',
  translationControl: 'anyone',
  lobbyEnabled: true,
  guestsAllowed: true,
  translationEnabled: false,
  participants: [
    { key: 'ana', userId: 'ana', email: 'ana@x.example', role: 'organizer' },
    { key: 'ben', userId: 'ben', role: 'attendee' },
  ],
} as unknown as MeetingRecord;

let screen: OpenedScreen;

beforeAll(async () => void (await i18nReady));

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(useMessagesStore.getState(), 'loadConversations').mockResolvedValue();
  MeetingsService.start(service as never);
  service.getSubtitles.mockResolvedValue({ success: false });
  service.getMeeting.mockResolvedValue({ success: false });
  const contacts = ['ben', 'eva'].map((name) => ({ id: name, odooId: name, username: name }));
  ContactsStore.setState({ contacts: contacts as Contact[], loadContacts: async () => {} });
});

afterEach(async () => {
  await screen?.unmount();
  forgetMeetingsStore();
  vi.restoreAllMocks();
  // The recorded calls of the service's functions must go, as tests count them and read the last
  // one.
  vi.clearAllMocks();
});

async function openNew(): Promise<void> {
  params.meetingId = undefined;
  screen = await openScreen(<MeetingComposer />);
}

async function openEdit(fields: Partial<MeetingRecord> = {}): Promise<void> {
  params.meetingId = 'm1';
  MeetingsStore.setState({ meetings: [{ ...meeting, ...fields }] });
  screen = await openScreen(<MeetingComposer />);
}

describe('a new meeting', () => {
  // Minutes are rounded up to a quarter and seconds dropped: 10:00:40 has minute 0 and stays at
  // 10:00, while 10:01 becomes 10:15. At 23:50 four quarters make minute 60, which the date
  // carries over to midnight of the next day.
  it.each([
    ['10:00:40', '10:00'],
    ['10:01:00', '10:15'],
    ['10:50:00', '11:00'],
    ['23:50:00', '00:00'],
  ])('opened at %s is proposed for %s', (now, start) => {
    const time = nextQuarterHour(new Date(`2026-10-08T${now}`).getTime());
    expect(new Date(time).toTimeString().slice(0, 5)).toBe(start);
  });

  it('takes the times that were drawn', () => {
    // Ten minutes are drawn, and the least duration of 15 is taken.
    const short = newMeetingForm({ startsAt: tomorrow + HOUR, endsAt: tomorrow + HOUR + 600_000 });
    expect(short).toMatchObject({ durationMinutes: 15, isAllDay: false });
    const day = newMeetingForm({ startsAt: tomorrow, endsAt: addDays(tomorrow, 1) });
    expect(day.isAllDay).toBe(true);
    // All day, the end comes from the day and not from the start plus a duration, so a start five
    // hours later still gives the same midnight.
    const later = toMeetingDraft({ ...day, startsAt: tomorrow + 5 * HOUR });
    expect(later.endsAt).toBe(addDays(tomorrow, 1));
  });

  it('is planned with those who were picked, and tells who could not be invited', async () => {
    await openNew();
    await screen.press(words.composer.create);
    expect(screen.text()).toContain(words.composer.titleRequired);
    await screen.type(words.composer.title, ' Equipo ');
    expect(screen.text()).not.toContain(words.composer.titleRequired);
    await screen.press('eva');
    const email = `${words.composer.externalGuests} (${common.optional})`;
    // The first is put in lower case, the second is then a duplicate, and the third is no address:
    // one of the three remains.
    for (const address of ['Eva@X.example', 'eva@x.example', 'eva']) {
      await screen.type(email, address);
      await screen.press(common.add);
    }
    // Without the button: whoever goes on to the next field counts on it all the same.
    await screen.type(email, 'max@x.example');
    // The meeting that comes back has ana and ben, but neither eva nor the two addresses: three
    // are missing, as the notice says.
    service.createMeeting.mockResolvedValue({ success: true, data: meeting });
    await screen.press(words.composer.create);
    expect(service.createMeeting).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({
        title: 'Equipo',
        participantUserIds: ['eva'],
        participantEmails: ['eva@x.example', 'max@x.example'],
        transcriptionEnabled: true,
      }),
    );
    const text = words.errors.someNotInvited_other.replace('{{count}}', '3');
    expect(noticeStore.getState().aviso?.mensaje).toBe(text);
    expect(screen.text()).toContain('/meetings/m1');
  });
});

describe('a meeting that is changed', () => {
  async function save(): Promise<Partial<MeetingDraft> | undefined> {
    // A refusal keeps the form open, so a test can go on changing it and save again.
    service.updateMeeting.mockResolvedValue({ success: false, error: 'NOT_UPDATED' });
    await screen.press(common.save);
    await screen.reads(words.errors.rejected);
    return service.updateMeeting.mock.lastCall?.[1];
  }

  it('is told only what was changed, so that what happened to it meanwhile stands', async () => {
    const subtitles = { subtitles: false, translating: false, can_change: true };
    service.getSubtitles.mockResolvedValue({ success: true, data: subtitles as never });
    await openEdit();
    expect(screen.find(call.subtitles.title).checked).toBe(false);
    // Reaches the store after the form was opened. The start and the translation differ from the
    // form now, yet neither is sent, because the form is compared with its own state at opening.
    const moved = { startsAt: meeting.startsAt + HOUR, translationEnabled: true };
    await act(async () => MeetingsStore.setState({ meetings: [{ ...meeting, ...moved }] }));
    await screen.type(words.composer.title, 'Comida');
    expect(await save()).toEqual({ title: 'Comida' });
    expect(screen.find('ben').disabled).toBe(true);

    // Each picker has this text once, in the order of CONTROLS, so the second is the chat's.
    const [, chat] = screen.findAll(words.composer.translationControlOrganizer);
    await act(async () => chat?.click());
    await screen.press(call.subtitles.title);
    await screen.press('eva');
    // The start goes from 10 to 12 o'clock. The 50 minutes stay, so the end moves by two hours as
    // well, and the time zone is sent along although it is the same.
    await screen.type(words.composer.start, toInputValue(meeting.startsAt + 2 * HOUR));
    expect(await save()).toEqual({
      title: 'Comida',
      chatControl: 'organizer',
      transcriptionEnabled: true,
      participantUserIds: ['eva'],
      startsAt: meeting.startsAt + 2 * HOUR,
      endsAt: meeting.endsAt + 2 * HOUR,
      timezone: expect.any(String),
    });
  });

  it('shows who is invited also when only a list has told of it', async () => {
    let answer = () => {};
    service.getMeeting.mockReturnValueOnce(
      new Promise((resolve) => {
        answer = () => resolve({ success: true, data: meeting });
      }),
    );
    await openEdit({ participants: [] });
    expect(screen.findAll(common.save)).toEqual([]);
    await act(async () => answer());
    expect([screen.find('ben').checked, screen.find('eva').checked]).toEqual([true, false]);
  });

  it('says that it could not be read, and tries again with the next connection', async () => {
    // Spied on before the screen opens, so that the handlers it registers are caught and can be
    // called by hand, as if the connection had come back.
    const connected = vi.spyOn(messagingSocketService, 'on');
    params.meetingId = 'm1';
    screen = await openScreen(<MeetingComposer />);
    await screen.reads(words.errors.loadFailed);
    service.getMeeting.mockResolvedValue({ success: true, data: meeting });
    await act(async () => {
      for (const [event, tell] of connected.mock.calls) if (event === 'connect') tell({} as never);
    });
    await screen.reads(words.composer.editTitle);
  });

  it('is left alone when nothing was changed', async () => {
    await openEdit();
    await screen.press(common.save);
    expect(screen.text()).toContain('/meetings/m1');
    expect(service.updateMeeting).not.toHaveBeenCalled();
  });

  it.each([
    ['says nothing about people who could not be read', false, undefined],
    [
      'says so when their invitation got lost, too',
      true,
      words.errors.someNotInvited_one.replace('{{count}}', '1'),
    ],
  ])('%s', async (_what, isInvitationLost, told) => {
    await openEdit();
    await screen.press('eva');
    // An empty list means that the people couldn't be read, as the organizer would be in it.
    // Nobody is reported then, unless the invitation is known to be lost: eva counts as the one
    // missing person.
    const data = { ...meeting, participants: [] };
    service.updateMeeting.mockResolvedValue({ success: true, data, isInvitationLost });
    noticeStore.setState({ aviso: null });
    await screen.press(common.save);
    await screen.reads('/meetings/m1');
    expect(noticeStore.getState().aviso?.mensaje).toBe(told);
  });

  it('may have begun long ago, but be moved no later in the past', async () => {
    // A week before today. The title may still change, but a start one hour later is in the past
    // as well and is refused before the service hears of it, so only the first save counts as a
    // call.
    const startsAt = addDays(tomorrow, -8) + HOUR;
    await openEdit({ startsAt, endsAt: startsAt + HOUR });
    await screen.type(words.composer.title, 'Comida');
    expect(await save()).toEqual({ title: 'Comida' });
    await screen.type(words.composer.start, toInputValue(startsAt + HOUR));
    await screen.press(common.save);
    await screen.reads(words.errors.inThePast);
    expect(service.updateMeeting).toHaveBeenCalledOnce();
  });

  it('leads back to the calendar when it is gone', async () => {
    await openEdit();
    await screen.type(words.composer.title, 'Comida');
    service.updateMeeting.mockResolvedValue({ success: false, error: 'NOT_FOUND' });
    await screen.press(common.save);
    // The space tells the calendar's path from that of the meeting, which goes on with a slash.
    await screen.reads('/meetings ');
    expect(noticeStore.getState().aviso?.mensaje).toBe(words.errors.meetingGone);
  });
});
