import {
  MEETING_ROOM_ERRORS,
  type MeetingControl,
  type MeetingJoin,
  type MeetingParticipantRecord,
  type MeetingPerson,
  type MeetingRole,
  toMeetingPerson,
} from '../../core/meetings';
import { normaliseLanguageCode } from '../../core/net';

/** What a person needs to be in a media room of many. */
export interface RoomSession {
  sessionId: string;
  roomName: string;
  livekitUrl: string;
  token: string;
  myIdentity: string;
  myDisplayName: string;
  listenLanguage: string;
  translationEnabled: boolean;
  isModerator: boolean;
  myRole: MeetingRole;
  /** As the service lists them, its translators included. */
  people: MeetingParticipantRecord[];
  guestLanguageControl?: MeetingControl;
  soyInvitado: boolean;
  canChat: boolean;
  canAttachFiles: boolean;
  canToggleTranslation?: boolean;
  chatControl?: MeetingControl;
  filesControl?: MeetingControl;
  /** The persons among `people`. */
  participants: MeetingPerson[];
}

/**
 * A join brings a token for each language that one can listen in; the first one serves where the wanted
 * language isn't offered. Throws when the join opens no room.
 */
export function buildRoomSession(join: MeetingJoin, listenLanguage: string): RoomSession {
  const wanted = normaliseLanguageCode(listenLanguage);
  const chosen =
    join.tokens.find(({ language }) => normaliseLanguageCode(language) === wanted) ??
    join.tokens[0];
  const livekitUrl = chosen?.urlRtcBase || join.livekitUrl;
  if (!chosen || !livekitUrl) throw new Error(MEETING_ROOM_ERRORS.NOT_AVAILABLE);
  return {
    sessionId: join.callSessionId,
    roomName: chosen.roomName || join.roomName,
    livekitUrl,
    token: chosen.token,
    myIdentity: join.participantIdentity,
    myDisplayName: join.displayName,
    listenLanguage: normaliseLanguageCode(chosen.language),
    translationEnabled: join.translationEnabled,
    isModerator: join.role === 'organizer',
    myRole: join.role,
    people: join.activeParticipants,
    guestLanguageControl: join.guestLanguageControl,
    soyInvitado: join.identityKind === 'guest',
    canChat: join.canChat !== false,
    canAttachFiles: join.canAttachFiles !== false,
    canToggleTranslation: join.canToggleTranslation,
    chatControl: join.chatControl,
    filesControl: join.filesControl,
    participants: join.activeParticipants.flatMap((person) => toMeetingPerson(person) ?? []),
  };
}
