import type { Meeting, Meetings } from '../data';
import type { Rooms } from '../rooms';
import { roomOf } from './roomNames';
import type { Wire } from './wire';

const TOPIC = 'tavio.guests';

interface Needs {
  meetings: Meetings;
  rooms: Rooms;
  wire: Wire;
}

export type GuestLanguages = ReturnType<typeof createGuestLanguages>;

/** Tells a room whom nobody translates, and whom the others have helped. */
export function createGuestLanguages({ meetings, rooms, wire }: Needs) {
  const send = (meeting: Meeting, payload: object, to?: string[]) =>
    rooms.send(roomOf(meeting), TOPIC, payload, to);

  return {
    /** Somebody was heard whose language nobody knows. */
    ask(meeting: Meeting, identity: string): void {
      const speaker = meetings.person(meeting.id, identity);
      if (!speaker?.is_translated || !meeting.translation_enabled) return;
      const about = { source_user: identity, display_name: wire.nameOf(speaker) };
      send(meeting, { type: 'untranslated_speaker', ...about });
    },

    /** Of which guests somebody else has said what they speak. */
    tell(meeting: Meeting, to?: string[]): void {
      const guests = meetings.people(meeting.id).filter(({ language_set_by }) => language_set_by);
      if (guests.length === 0) return;
      const list = guests.map((guest) => ({
        id: guest.identity,
        name: guest.name,
        language: guest.spoken_language,
        set_by: guest.language_set_by,
      }));
      const timestamp = new Date().toISOString();
      send(meeting, { type: 'guest_state', guests: JSON.stringify(list), timestamp }, to);
    },

    /** Somebody doesn't want to be translated any more, or again. */
    tellSwitch(meeting: Meeting, identity: string): void {
      const person = meetings.person(meeting.id, identity);
      if (!person) return;
      send(meeting, {
        type: person.is_translated ? 'guest_promoted' : 'guest_demoted',
        source_user: identity,
        display_name: wire.nameOf(person),
        language: person.spoken_language,
      });
    },
  };
}
