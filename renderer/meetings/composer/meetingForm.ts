import { MEETING_DEFAULT_DURATION_MINUTES } from '../../core/constants';
import type { MeetingControl, MeetingDraft, MeetingRecord } from '../../core/meetings';
import { serviceNow } from '../../core/times';
import { allDayRangeOf, isAllDayRange } from '../dates';
import { localTimeZone } from '../localTimeZone';

const MIN_DURATION_MINUTES = 15;
const QUARTER_MINUTES = 15;

export type ControlName =
  'translationControl' | 'chatControl' | 'filesControl' | 'guestLanguageControl';

/** What the person has filled in so far. */
export interface MeetingForm {
  title: string;
  description: string;
  startsAt: number;
  durationMinutes: number;
  isAllDay: boolean;
  userIds: ReadonlySet<string>;
  emails: string[];
  requirePasscode: boolean;
  /** One that isn't known has no choice, and is saved only once somebody makes one. */
  controls: Record<ControlName, MeetingControl | undefined>;
  lobbyEnabled: boolean;
  guestsAllowed: boolean;
  translationEnabled: boolean;
  subtitles: boolean;
  /** By the person. Until then a save leaves them as they are. */
  areSubtitlesChosen: boolean;
}

/** The times that the person drew into the calendar. */
export interface ProposedTimes {
  startsAt?: number;
  endsAt?: number;
}

export function newMeetingForm({ startsAt, endsAt }: ProposedTimes): MeetingForm {
  const start = startsAt ?? nextQuarterHour(serviceNow());
  return {
    title: '',
    description: '',
    startsAt: start,
    durationMinutes:
      endsAt === undefined ? MEETING_DEFAULT_DURATION_MINUTES : proposedDuration(start, endsAt),
    isAllDay: endsAt !== undefined && isAllDayRange(start, endsAt),
    userIds: new Set(),
    emails: [],
    requirePasscode: true,
    controls: {
      translationControl: 'organizer',
      chatControl: 'everyone',
      filesControl: 'everyone',
      guestLanguageControl: 'everyone',
    },
    lobbyEnabled: true,
    guestsAllowed: true,
    translationEnabled: true,
    subtitles: true,
    areSubtitlesChosen: true,
  };
}

export function formOfMeeting(meeting: MeetingRecord): MeetingForm {
  const { startsAt, endsAt, participants } = meeting;
  const { translationControl, chatControl, filesControl, guestLanguageControl } = meeting;
  const invited = participants.filter(({ role }) => role !== 'organizer');
  return {
    title: meeting.title,
    description: meeting.description ?? '',
    startsAt,
    durationMinutes: toMinutes(startsAt, endsAt),
    isAllDay: isAllDayRange(startsAt, endsAt),
    userIds: new Set(invited.flatMap(({ userId }) => userId ?? [])),
    emails: invited.flatMap(({ email }) => email ?? []),
    requirePasscode: Boolean(meeting.passcode),
    controls: { translationControl, chatControl, filesControl, guestLanguageControl },
    lobbyEnabled: meeting.lobbyEnabled,
    guestsAllowed: meeting.guestsAllowed,
    translationEnabled: meeting.translationEnabled,
    subtitles: true,
    areSubtitlesChosen: false,
  };
}

export function toMeetingDraft(form: MeetingForm): MeetingDraft {
  const { startsAt, durationMinutes, isAllDay, controls } = form;
  return {
    title: form.title.trim(),
    description: form.description.trim(),
    startsAt,
    endsAt: isAllDay ? allDayRangeOf(startsAt).end : startsAt + durationMinutes * 60_000,
    timezone: localTimeZone(),
    participantUserIds: [...form.userIds],
    participantEmails: form.emails,
    requirePasscode: form.requirePasscode,
    ...controls,
    translationControl: controls.translationControl ?? 'organizer',
    lobbyEnabled: form.lobbyEnabled,
    guestsAllowed: form.guestsAllowed,
    translationEnabled: form.translationEnabled,
    ...(form.areSubtitlesChosen && { transcriptionEnabled: form.subtitles }),
    languages: [],
  };
}

/** Those whom the person picked, and who aren't in the meeting that came back. */
export function missingPeople(draft: MeetingDraft, { participants }: MeetingRecord): string[] {
  const present = new Set(
    participants.flatMap(({ userId, email }) => [userId, email?.toLowerCase()]),
  );
  return [...draft.participantUserIds, ...draft.participantEmails].filter(
    (one) => !present.has(one) && !present.has(one.toLowerCase()),
  );
}

export function proposedDuration(startsAt: number, endsAt: number): number {
  return Math.max(MIN_DURATION_MINUTES, toMinutes(startsAt, endsAt));
}

/** A time on a quarter of an hour stays as it is. */
export function nextQuarterHour(now: number): number {
  const date = new Date(now);
  const quarters = Math.ceil(date.getMinutes() / QUARTER_MINUTES);
  return date.setMinutes(quarters * QUARTER_MINUTES, 0, 0);
}

function toMinutes(startsAt: number, endsAt: number): number {
  return Math.round((endsAt - startsAt) / 60_000);
}
