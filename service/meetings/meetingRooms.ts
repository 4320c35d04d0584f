import type { Data, Meeting, MeetingPerson } from '../data';
import type { Rooms, Words } from '../rooms';
import type { Notices } from './notices';
import type { Wire } from './wire';

export interface MeetingTimes {
  /** How long people can talk in a meeting that isn't translated. */
  untranslatedLimitMs: number;
}

interface Needs extends MeetingTimes {
  data: Data;
  rooms: Rooms;
  notices: Notices;
  wire: Wire;
  onWords(meeting: Meeting, words: Words): void;
}

/** Meetings may run over: for so long after their end people can still come in. */
const OVERTIME_MS = 15 * 60_000;
const WARNING_MS = 5 * 60_000;
const CLOCK_INTERVAL_MS = 1000;

export type MeetingRooms = ReturnType<typeof createMeetingRooms>;

/** The media rooms of meetings, and the course of a meeting from its first guest to its end. */
export function createMeetingRooms(needs: Needs) {
  const { data, rooms, notices, wire, untranslatedLimitMs, onWords } = needs;
  const { meetings } = data;
  /** Since when people have been talking without translation, and whether they were warned. */
  const untranslated = new Map<string, { sinceMs: number; isWarned: boolean }>();

  /** The application finds the join code in the name. */
  const nameOf = (meeting: Meeting) => `meeting_${meeting.join_code}`;

  /** Makes the room if it isn't there. */
  function open(meeting: Meeting): void {
    const { id } = meeting;
    const now = () => meetings.byId(id) ?? meeting;
    rooms.open({
      name: nameOf(meeting),
      translated: Boolean(meeting.translation_enabled),
      onJoined(identity) {
        tellPresence(now(), 'meeting_participant_joined', identity);
        watchTime(now());
      },
      onLeft: (identity) => tellPresence(now(), 'meeting_participant_left', identity),
      onEmpty: () => pause(now()),
      onWords: (words) => onWords(now(), words),
    });
  }

  function tellPresence(meeting: Meeting, event: string, identity: string): void {
    const person = meetings.person(meeting.id, identity);
    if (!person) return;
    notices.tell(meeting, event, {
      participant_identity: identity,
      display_name: wire.nameOf(person),
      spoken_language: person.spoken_language ?? undefined,
    });
  }

  function watchTime(meeting: Meeting): void {
    if (meeting.translation_enabled) untranslated.delete(meeting.id);
    else if (!untranslated.has(meeting.id)) {
      untranslated.set(meeting.id, { sinceMs: Date.now(), isWarned: false });
    }
  }

  /** A meeting that somebody only looked into beforehand hasn't begun. */
  function pause(meeting: Meeting): void {
    untranslated.delete(meeting.id);
    if (meeting.status !== 'live' || meeting.starts_at <= Date.now()) return;
    notices.announce(meetings.update(meeting.id, { status: 'scheduled' }), 'meeting_updated');
  }

  function finish(meeting: Meeting, status: 'ended' | 'cancelled', reason?: string): void {
    untranslated.delete(meeting.id);
    const finished = meetings.update(meeting.id, { status });
    notices.announce(finished, `meeting_${status}`, { reason });
    rooms.close(nameOf(meeting));
  }

  function checkTime(): void {
    const now = Date.now();
    for (const meeting of meetings.past(now - OVERTIME_MS)) finish(meeting, 'ended');
    for (const [id, { sinceMs, isWarned }] of untranslated) {
      const meeting = meetings.byId(id);
      const leftMs = sinceMs + untranslatedLimitMs - now;
      if (!meeting) untranslated.delete(id);
      else if (leftMs <= 0) finish(meeting, 'ended', 'time_limit');
      else if (!isWarned && leftMs <= Math.min(WARNING_MS, untranslatedLimitMs / 2)) {
        untranslated.set(id, { sinceMs, isWarned: true });
        notices.tell(meeting, 'meeting_time_limit_warning', {
          seconds_left: Math.ceil(leftMs / 1000),
          limit_seconds: untranslatedLimitMs / 1000,
        });
      }
    }
  }

  // Clients come back after a restart, and find their rooms.
  for (const meeting of meetings.live()) open(meeting);
  const clock = setInterval(checkTime, CLOCK_INTERVAL_MS);

  return {
    nameOf,
    finish,

    /** Lets somebody in, and begins the meeting with the first. */
    enter(meeting: Meeting): Meeting {
      open(meeting);
      if (meeting.status !== 'scheduled') return meeting;
      const live = meetings.update(meeting.id, { status: 'live' });
      notices.announce(live, 'meeting_started');
      return live;
    },
    open,

    /** Those who are in the room now. */
    present(meeting: Meeting): MeetingPerson[] {
      const identities = rooms.people(nameOf(meeting));
      return identities.flatMap((identity) => meetings.person(meeting.id, identity) ?? []);
    },

    followTranslation(meeting: Meeting): void {
      rooms.setTranslated(nameOf(meeting), Boolean(meeting.translation_enabled));
      if (rooms.people(nameOf(meeting)).length > 0) watchTime(meeting);
    },

    followLanguages(meeting: Meeting, person: MeetingPerson): void {
      rooms.setLanguages(nameOf(meeting), person.identity, languagesOf(person));
    },

    pass: (meeting: Meeting, person: MeetingPerson): string => {
      const { spoken, listen } = languagesOf(person);
      return rooms.pass({
        room: nameOf(meeting),
        identity: person.identity,
        name: wire.nameOf(person),
        spokenLanguage: spoken,
        listenLanguage: listen,
      });
    },

    addressFor: rooms.addressFor,

    /** Tells those who are in the room, where one person's window may be in another meeting. */
    tellPresent(meeting: Meeting, event: string, payload: object): void {
      const identities = rooms.people(nameOf(meeting));
      notices.tell(meeting, event, payload, (identity) => identities.includes(identity));
    },

    sendNotice: (meeting: Meeting, payload: object): void =>
      rooms.send(nameOf(meeting), 'tavio.guests', payload),

    remove: (meeting: Meeting, identity: string): void => rooms.remove(nameOf(meeting), identity),

    close: (): void => clearInterval(clock),
  };
}

/** Whoever turned their own translation off hears everybody as they speak. */
function languagesOf(person: MeetingPerson) {
  const { spoken_language: spoken, listen_language: listen } = person;
  return { spoken: spoken ?? '', listen: person.is_translated ? (listen ?? '') : '' };
}
