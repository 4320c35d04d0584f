import { MEETING_DEFAULT_DURATION_MINUTES } from '../../core/constants';
import { readAddresses } from '../../core/helpers';
import type { MeetingControl, MeetingDraft, MeetingRecord } from '../../core/meetings';
import { localTimeZone, serviceNow } from '../../core/times';
import { allDayRangeOf, isAllDayRange } from '../dates';
import { invitedPeople } from '../invitedPeople';

const MIN_DURATION_MINUTES = 15;
const QUARTER_MINUTES = 15;
/** They only make sense together. */
const TIMES: (keyof MeetingDraft)[] = ['startsAt', 'endsAt', 'timezone'];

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
  /** One that isn't in the list yet. */
  typedEmail: string;
  /** The ids and addresses of those who were in the meeting before. */
  invited: ReadonlySet<string>;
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
    typedEmail: '',
    invited: new Set(),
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
  const { startsAt, endsAt } = meeting;
  const { translationControl, chatControl, filesControl, guestLanguageControl } = meeting;
  const people = invitedPeople(meeting);
  const userIds = people.flatMap(({ userId }) => userId ?? []);
  const emails = people.flatMap(({ email }) => email ?? []);
  return {
    title: meeting.title,
    description: meeting.description ?? '',
    startsAt,
    durationMinutes: toMinutes(startsAt, endsAt),
    isAllDay: isAllDayRange(startsAt, endsAt),
    userIds: new Set(userIds),
    emails,
    typedEmail: '',
    invited: new Set([...userIds, ...emails]),
    requirePasscode: Boolean(meeting.passcode),
    controls: { translationControl, chatControl, filesControl, guestLanguageControl },
    lobbyEnabled: meeting.lobbyEnabled,
    guestsAllowed: meeting.guestsAllowed,
    translationEnabled: meeting.translationEnabled,
    subtitles: true,
    areSubtitlesChosen: false,
  };
}

/** With the addresses that were only typed: whoever goes on to the next field counts on it. */
export function withTypedEmail({ emails, typedEmail }: MeetingForm): string[] {
  return [...new Set([...emails, ...readAddresses(typedEmail.toLowerCase())])];
}

/** Of the people, only those who are new. */
export function toMeetingDraft(form: MeetingForm): MeetingDraft {
  const { startsAt, durationMinutes, isAllDay, controls, invited } = form;
  return {
    title: form.title.trim(),
    description: form.description.trim(),
    startsAt,
    endsAt: isAllDay ? allDayRangeOf(startsAt).end : startsAt + durationMinutes * 60_000,
    timezone: localTimeZone(),
    participantUserIds: [...form.userIds].filter((id) => !invited.has(id)),
    participantEmails: withTypedEmail(form).filter((email) => !invited.has(email)),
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

/** Where it was changed: what has happened to the meeting since the form opened stands. */
export function changedFields(opened: MeetingForm, form: MeetingForm): Partial<MeetingDraft> {
  const [before, draft] = [toMeetingDraft(opened), toMeetingDraft(form)];
  const isSame = (name: keyof MeetingDraft) =>
    JSON.stringify(draft[name]) === JSON.stringify(before[name]);
  const areTimesSame = TIMES.every(isSame);
  const names = Object.keys(draft) as (keyof MeetingDraft)[];
  const changed = names.filter((name) => (TIMES.includes(name) ? !areTimesSame : !isSame(name)));
  return Object.fromEntries(changed.map((name) => [name, draft[name]]));
}

/** Those whom the person picked, and who aren't in the meeting that came back. */
export function missingPeople(
  { participantUserIds = [], participantEmails = [] }: Partial<MeetingDraft>,
  { participants }: MeetingRecord,
  hasInvitationFailed = false,
): string[] {
  // Its organizer is always among them: they couldn't be read.
  if (participants.length === 0 && !hasInvitationFailed) return [];
  const present = new Set(
    participants.flatMap(({ userId, email }) => [userId, email?.toLowerCase()]),
  );
  return [...participantUserIds, ...participantEmails].filter(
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
