import { type Data, type Meeting, type MeetingPerson, shownName, type User } from '../data';
import { mayChat } from './rights';

interface Needs {
  data: Data;
  avatarOf(user: User): string | null;
  /** The address under which guests come in, as far as there is a page for them. */
  joinUrl(code: string): string | undefined;
}

export type Wire = ReturnType<typeof createWire>;

/** Meetings and their people as they travel. */
export function createWire({ data, avatarOf, joinUrl }: Needs) {
  const { users, meetings, meetingChats } = data;

  function nameOf(person: Pick<MeetingPerson, 'user_id' | 'name'>): string {
    return (person.user_id && shownName(users.byId(person.user_id))) || (person.name ?? '');
  }

  /** Of those who may come, as far as somebody knows what they speak. */
  function languagesOf(meeting: Meeting): string[] {
    const coming = meetings
      .people(meeting.id)
      .filter(({ state, response }) => state === 'admitted' && response !== 'declined');
    const languages = coming.map(
      ({ spoken_language: spoken, user_id: userId }) =>
        spoken ?? (userId && users.byId(userId)?.preferred_language),
    );
    return [...new Set(languages.filter((language) => typeof language === 'string'))];
  }

  return {
    nameOf,

    toMeeting(meeting: Meeting, viewerId: string) {
      const { passcode_hash, organizer_id, subtitles_enabled, was_held, ...told } = meeting;
      return {
        ...told,
        organizer_user_id: organizer_id,
        organizer_name: shownName(users.byId(organizer_id)),
        recurrence: null,
        join_url: joinUrl(meeting.join_code),
        lobby_enabled: Boolean(meeting.lobby_enabled),
        guests_allowed: Boolean(meeting.guests_allowed),
        translation_enabled: Boolean(meeting.translation_enabled),
        transcription_enabled: Boolean(meeting.transcription_enabled),
        link_enabled: true,
        languages: languagesOf(meeting),
        my_response: meetings.person(meeting.id, viewerId)?.response ?? null,
        chat_message_count: meetingChats.count(meeting.id),
      };
    },

    toPerson,

    /** Somebody in the room, with what was decided for them there. */
    toPresentPerson: (meeting: Meeting, person: MeetingPerson, origin?: string) => ({
      ...toPerson(person, origin),
      chat: mayChat(meeting, person),
    }),
  };

  /** Guests reach the service, and its pictures, under another address than the application. */
  function toPerson(person: MeetingPerson, origin?: string) {
    const user = person.user_id ? users.byId(person.user_id) : undefined;
    const isInvitedByMail = person.email !== null;
    const avatar = user ? avatarOf(user) : null;
    return {
      user_id: person.user_id,
      email: person.email,
      participant_identity: isInvitedByMail ? null : person.identity,
      display_name: nameOf(person) || null,
      avatar_url: avatar && origin ? origin + new URL(avatar).pathname : avatar,
      role: person.role,
      response: person.response,
      is_bot: false,
      spoken_language: person.spoken_language,
    };
  }
}
