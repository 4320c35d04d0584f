import type { Meeting, MeetingPerson, Meetings } from '../data';
import type { Events } from '../sockets';
import { isModerator } from './rights';

export type Notices = ReturnType<typeof createNotices>;

/** Tells the people of a meeting what happens in it. */
export function createNotices(meetings: Meetings, events: Events) {
  function tell(meeting: Meeting, event: string, payload: object, to: MeetingPerson[]): void {
    const identities = to.map(({ identity }) => identity);
    events.messaging(identities, event, { meeting_id: meeting.id, ...payload });
  }

  return {
    /** What the meeting itself is like now; those who still wait for admission hear it as well. */
    announce(meeting: Meeting, event: string, more: object = {}): void {
      const everybody = meetings.people(meeting.id).filter(({ state }) => state !== 'denied');
      tell(meeting, event, { ...describe(meeting), ...more }, everybody);
    },

    /** What the people of the meeting do. */
    tell(meeting: Meeting, event: string, payload: object, isMeant = (_identity: string) => true) {
      const admitted = meetings.people(meeting.id).filter(({ state }) => state === 'admitted');
      const meant = admitted.filter(({ identity }) => isMeant(identity));
      tell(meeting, event, payload, meant);
    },

    /** Somebody waits, and they can let them in. */
    tellModerators(meeting: Meeting, event: string): void {
      const moderators = meetings.people(meeting.id).filter(isModerator);
      tell(meeting, event, describe(meeting), moderators);
    },

    tellOne(meeting: Meeting, identity: string, event: string, payload: object = {}): void {
      events.messaging([identity], event, {
        meeting_id: meeting.id,
        ...describe(meeting),
        ...payload,
      });
    },
  };
}

function describe(meeting: Meeting) {
  const { title, join_code, starts_at, ends_at, status } = meeting;
  const { translation_control, guest_language_control, chat_control, files_control } = meeting;
  const controls = { translation_control, guest_language_control, chat_control, files_control };
  return { title, join_code, starts_at, ends_at, status, ...controls };
}
