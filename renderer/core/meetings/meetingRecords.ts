import type { MeetingControl, MeetingRole, MeetingRsvp, MeetingStatus } from './meetingValues';

/** Times are in milliseconds since the epoch. What the service didn't tell is absent. */
export interface MeetingRecord {
  id: string;
  /** Nine digits. */
  joinCode: string;
  title: string;
  description?: string;
  organizerUserId: string;
  organizerName?: string;
  startsAt: number;
  endsAt: number;
  /** In which the meeting was scheduled. */
  timezone: string;
  recurrence?: string;
  joinUrl: string;
  /** Known only on the device that created the meeting or made its passcode anew. */
  passcode?: string;
  /** 0 for one of before the service noted it. */
  passcodeMadeAt?: number;
  lobbyEnabled: boolean;
  translationControl: MeetingControl;
  /** This one and the next two are absent in a meeting that comes from this computer. */
  guestLanguageControl?: MeetingControl;
  chatControl?: MeetingControl;
  filesControl?: MeetingControl;
  guestsAllowed: boolean;
  translationEnabled: boolean;
  linkEnabled: boolean;
  languages: string[];
  status: MeetingStatus;
  myRsvp?: MeetingRsvp;
  /** Only of a meeting that was read by itself; lists leave them out. */
  participants: MeetingParticipantRecord[];
  chatMessageCount?: number;
  createdAt: number;
  updatedAt: number;
}

export interface MeetingParticipantRecord {
  /** The account, else the e-mail address, else the identity in the room. */
  key: string;
  /** Absent for guests and people invited by e-mail. */
  userId?: string;
  email?: string;
  displayName?: string;
  /** On the service's own host. */
  avatarUrl?: string;
  role: MeetingRole;
  rsvp?: MeetingRsvp;
  participantIdentity?: string;
  /** One of the service's translators. */
  isBot?: boolean;
  spokenLanguage?: string;
  /** False for who may not write in the meeting's chat. */
  chat?: boolean;
}

/** The way into a meeting's room. */
export interface MeetingJoin {
  meetingId: string;
  /** Under which the service follows this stay in the room. */
  callSessionId: string;
  roomName: string;
  /** For tokens that carry none. */
  livekitUrl: string;
  participantIdentity: string;
  displayName: string;
  role: MeetingRole;
  identityKind: 'guest' | 'user';
  /** The person waits until somebody lets them in. */
  inLobby: boolean;
  translationEnabled: boolean;
  sourceLanguage?: string;
  canChat: boolean;
  canAttachFiles: boolean;
  /** Guests aren't told. */
  canToggleTranslation?: boolean;
  chatControl?: MeetingControl;
  guestLanguageControl?: MeetingControl;
  filesControl?: MeetingControl;
  tokens: MeetingRoomToken[];
  activeParticipants: MeetingParticipantRecord[];
  /** The guest's credential. */
  guestJwt?: string;
  guestJwtExpiresAt?: number;
}

/** Lets the person into the media room, listening in one language. */
interface MeetingRoomToken {
  token: string;
  language: string;
  expiresAt?: unknown;
  urlRtcBase: string;
  roomName?: string;
}

/** Subtitles and what is kept of them; the names are the service's. */
export interface SubtitlesPolicy {
  subtitles: boolean;
  translating: boolean;
  use: 'translate' | 'subtitles' | 'none';
  can_change: boolean;
  who_can_change: 'anyone' | 'admins_only';
  kept: boolean;
  account_keeps: 'nothing' | 'transcript' | 'resumen' | 'resumen_y_acta';
  kept_days: number;
}

/** What anybody may know who has the code. */
export interface MeetingPublicInfo {
  joinCode: string;
  title: string;
  organizerName?: string;
  startsAt: number;
  endsAt: number;
  requiresPasscode: boolean;
  guestsAllowed: boolean;
  lobbyEnabled: boolean;
  translationEnabled: boolean;
  languages: string[];
  status: MeetingStatus;
}

export interface LobbyEntry {
  participantIdentity: string;
  displayName: string;
  spokenLanguage?: string;
  listenLanguage?: string;
  approxIp?: string;
  waitingSince: number;
}
