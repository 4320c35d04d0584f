import { isLanguage } from '../configuration';
import type { Data, Meeting, MeetingPerson, User } from '../data';
import { textOf } from '../http';
import type { MeetingRooms } from './meetingRooms';
import { isAllowed, mayAttach, mayChat } from './rights';
import { roomOf } from './roomNames';
import type { Wire } from './wire';

const ROOM_PASS_LIFETIME_MS = 24 * 3_600_000;

/** What somebody comes in with. */
export interface Device {
  /** Absent while they only try: they may be in the room on another one, and stay there. */
  sessionId?: string;
  /** How it reaches the media rooms. */
  roomAddress: string;
}

interface Needs {
  data: Data;
  meetingRooms: MeetingRooms;
  wire: Wire;
}

export type Joining = ReturnType<typeof createJoining>;

/** What somebody gets who comes into a meeting. */
export function createJoining({ data, meetingRooms, wire }: Needs) {
  return {
    /** The way into the room for somebody who may go in. */
    describe(meeting: Meeting, person: MeetingPerson, device: Device) {
      const isAdmitted = person.state === 'admitted';
      const origin = device.roomAddress.replace(/^ws/, 'http');
      const { translation_control, guest_language_control, chat_control, files_control } = meeting;
      return {
        meeting_id: meeting.id,
        call_session_id: meeting.id,
        room_name: roomOf(meeting),
        livekit_url: device.roomAddress,
        participant_identity: person.identity,
        display_name: wire.nameOf(person),
        role: person.role,
        in_lobby: !isAdmitted,
        translation_enabled: Boolean(meeting.translation_enabled),
        source_language: person.spoken_language,
        can_chat: mayChat(meeting, person),
        can_attach_files: mayAttach(meeting, person),
        can_toggle_translation: isAllowed(translation_control, person),
        translation_control,
        guest_language_control,
        chat_control,
        files_control,
        tokens: isAdmitted
          ? [
              {
                token: meetingRooms.pass(meeting, person, device.sessionId),
                language: person.listen_language,
                expires_at: Date.now() + ROOM_PASS_LIFETIME_MS,
              },
            ]
          : [],
        active_participants: isAdmitted
          ? meetingRooms.present(meeting).map((one) => wire.toPresentPerson(meeting, one, origin))
          : [],
      };
    },

    /** Makes somebody with an account part of the meeting. */
    admitUser(meeting: Meeting, user: User, languages: Languages): MeetingPerson {
      const former = data.meetings.person(meeting.id, user.id);
      const own = user.preferred_language ?? 'en';
      return data.meetings.putPerson(meeting.id, user.id, {
        user_id: user.id,
        spoken_language: languages.spoken ?? former?.spoken_language ?? own,
        listen_language: languages.listen ?? former?.listen_language ?? own,
      });
    },
  };
}

interface Languages {
  spoken?: string;
  listen?: string;
}

export function readLanguages(spoken: unknown, listen: unknown): Languages {
  const known = (value: unknown) => (isLanguage(textOf(value)) ? textOf(value) : undefined);
  return { spoken: known(spoken), listen: known(listen) };
}
