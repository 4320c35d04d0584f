import type { WishOptions } from '../net';
import type {
  LobbyEntry,
  MeetingJoin,
  MeetingParticipantRecord,
  MeetingPublicInfo,
  MeetingRecord,
  SubtitlesPolicy,
} from './meetingRecords';
import type { MeetingControl, MeetingRole, MeetingRsvp } from './meetingValues';

/** What stands for the service's meetings. A refused request is an answer, too. */
export interface MeetingsAdapter {
  /** "mock" for one that only pretends, and keeps its meetings itself. */
  readonly kind: 'api' | 'mock';

  createMeeting(
    draft: MeetingDraft,
  ): Promise<MeetingsResult<MeetingRecord> & { correosSinEnviar?: boolean }>;
  createInstantMeeting(
    title: string,
    languages?: MeetingLanguages,
  ): Promise<MeetingsResult<{ meeting: MeetingRecord; join: MeetingJoin }>>;
  listMeetings(range: MeetingRange): Promise<MeetingsResult<MeetingRecord[]>>;
  getMeeting(id: string): Promise<MeetingsResult<MeetingRecord>>;
  updateMeeting(
    id: string,
    changes: Partial<MeetingDraft>,
    options?: WishOptions,
  ): Promise<MeetingsResult<MeetingRecord> & InvitationFailure>;
  cancelMeeting(id: string): Promise<MeetingsResult>;
  endMeeting(id: string): Promise<MeetingsResult>;
  setRsvp(id: string, rsvp: MeetingRsvp, options?: WishOptions): Promise<MeetingsResult>;
  /** Answers the new passcode. */
  regeneratePasscode(id: string): Promise<MeetingsResult<string> & { madeAt?: number }>;

  getPublicInfo(joinCode: string): Promise<MeetingsResult<MeetingPublicInfo>>;
  joinMeeting(request: MeetingJoinRequest): Promise<MeetingsResult<MeetingJoin>>;
  guestJoinMeeting(request: GuestJoinRequest): Promise<MeetingsResult<MeetingJoin>>;
  leaveMeeting(id: string): Promise<MeetingsResult>;
  getLobby(id: string): Promise<MeetingsResult<LobbyEntry[]>>;
  admitGuest(
    id: string,
    identity: string,
    admit: boolean,
    options?: WishOptions,
  ): Promise<MeetingsResult>;

  getActiveParticipants(id: string): Promise<MeetingsResult<MeetingParticipantRecord[]>>;
  setParticipantPermissions(
    id: string,
    participantId: string,
    permissions: { chat?: boolean; files?: boolean },
  ): Promise<MeetingsResult>;
  setParticipantRole(id: string, participantId: string, role: MeetingRole): Promise<MeetingsResult>;

  setListenLanguage(
    joinCode: string,
    language: string,
    options?: WishOptions,
  ): Promise<MeetingsResult>;
  declareLanguage(
    id: string,
    language: string,
    voiceGender?: string,
    options?: WishOptions,
  ): Promise<MeetingsResult>;
  setMyTranslation(
    id: string,
    enabled: boolean,
    choice?: { language?: string; gender?: string },
  ): Promise<MeetingsResult>;
  setGuestLanguage(
    id: string,
    participantId: string,
    language: string,
    displayName?: string,
  ): Promise<MeetingsResult>;
  getSubtitles(id: string): Promise<MeetingsResult<SubtitlesPolicy>>;
  setSubtitles(
    id: string,
    enabled: boolean,
    options?: WishOptions,
  ): Promise<MeetingsResult<SubtitlesPolicy>>;
}

/** The rest of the change stands. */
export interface InvitationFailure {
  /** The people don't want it. */
  invitacionRechazada?: boolean;
  /** As far as anybody knows, nobody was invited. */
  isInvitationLost?: boolean;
}

export interface MeetingsResult<Data = never> {
  success: boolean;
  data?: Data;
  /** The code of a failure. Beside a success: the list is the one that this computer remembers. */
  error?: string;
  /** The service's own words about a failure. */
  message?: string;
  /** What was asked may have been done all the same. */
  unanswered?: true;
}

/** What the person filled in to schedule a meeting or to change it. */
export interface MeetingDraft {
  title: string;
  description: string;
  startsAt: number;
  endsAt: number;
  timezone: string;
  participantUserIds: string[];
  participantEmails: string[];
  requirePasscode: boolean;
  translationControl: MeetingControl;
  /** This one and the next two are absent while they aren't known: they stay as they are. */
  chatControl?: MeetingControl;
  filesControl?: MeetingControl;
  guestLanguageControl?: MeetingControl;
  lobbyEnabled: boolean;
  guestsAllowed: boolean;
  translationEnabled: boolean;
  /** Absent until it is known. */
  transcriptionEnabled?: boolean;
  languages: string[];
}

/** Meetings that overlap it; without an end it is open there. */
export interface MeetingRange {
  from?: number;
  to?: number;
  includeCancelled?: boolean;
}

export interface MeetingLanguages {
  spokenLanguage?: string;
  listenLanguage?: string;
}

export interface MeetingJoinRequest extends MeetingLanguages {
  joinCode: string;
  passcode?: string;
  inviteToken?: string;
}

export interface GuestJoinRequest extends MeetingJoinRequest {
  displayName: string;
}
