import { USER_DATA_KEY } from '../constants';
import {
  asRecord,
  asRecords,
  finiteNumber,
  nonEmptyText,
  readName,
  resolveAvatarUrl,
} from '../net';
import { storage } from '../storage';
import { buildJoinUrl } from './meetingLinks';
import type {
  LobbyEntry,
  MeetingJoin,
  MeetingParticipantRecord,
  MeetingPublicInfo,
  MeetingRecord,
  SubtitlesPolicy,
} from './meetingRecords';
import {
  type MeetingRsvp,
  parseMeetingControl,
  parseMeetingRole,
  parseMeetingStatus,
  parseRsvp,
} from './meetingValues';

/** An object of the service. What it means is told by the name of a field; any may be missing. */
// biome-ignore lint/suspicious/noExplicitAny: its fields are taken over as the service sends them.
export type WireObject = Record<string, any>;

/**
 * `participants` and `passcode` stand beside the meeting in the service's answer. Rights that the
 * service doesn't mention are given: an older service has no switch for them.
 */
export function toMeetingRecord(
  meeting: WireObject,
  participants?: unknown,
  passcode?: string,
): MeetingRecord {
  const invited: WireObject[] = asRecords(participants);
  const people = invited.map(toMeetingParticipantRecord);
  const organizer = invited.find(
    ({ user_id: userId }) => userId && userId === meeting.organizer_user_id,
  );
  return {
    id: meeting.id,
    joinCode: meeting.join_code,
    title: meeting.title,
    description: meeting.description || undefined,
    organizerUserId: meeting.organizer_user_id,
    organizerName: meeting.organizer_name ?? organizer?.display_name ?? undefined,
    startsAt: meeting.starts_at,
    endsAt: meeting.ends_at,
    timezone: meeting.timezone,
    recurrence: meeting.recurrence ?? undefined,
    joinUrl: meeting.join_url || buildJoinUrl(meeting.join_code),
    passcode: passcode || undefined,
    passcodeMadeAt: 'passcode_made_at' in meeting ? (meeting.passcode_made_at ?? 0) : undefined,
    lobbyEnabled: meeting.lobby_enabled !== false,
    translationControl: parseMeetingControl(meeting.translation_control) ?? 'organizer',
    guestLanguageControl: parseMeetingControl(meeting.guest_language_control),
    chatControl: parseMeetingControl(meeting.chat_control),
    filesControl: parseMeetingControl(meeting.files_control),
    guestsAllowed: meeting.guests_allowed !== false,
    translationEnabled: meeting.translation_enabled !== false,
    linkEnabled: meeting.link_enabled !== false,
    languages: meeting.languages ?? [],
    status: parseMeetingStatus(meeting.status),
    myRsvp: resolveMyRsvp(
      parseRsvp(meeting.my_response ?? meeting.my_rsvp),
      people,
      storedUserId(),
    ),
    participants: people,
    chatMessageCount: finiteNumber(meeting.chat_message_count),
    createdAt: meeting.created_at ?? meeting.starts_at,
    updatedAt: meeting.updated_at ?? meeting.starts_at,
  };
}

export function toMeetingParticipantRecord(participant: WireObject): MeetingParticipantRecord {
  const { user_id: userId, email, participant_identity: identity } = participant;
  return {
    key: userId || email || identity || '',
    userId: userId || undefined,
    email: email || undefined,
    displayName: readName(participant.display_name),
    avatarUrl: resolveAvatarUrl(participant.avatar_url),
    role: parseMeetingRole(participant.role),
    rsvp: parseRsvp(participant.response ?? participant.rsvp),
    participantIdentity: identity || undefined,
    isBot: participant.is_bot === true,
    spokenLanguage: participant.spoken_language || participant.language || undefined,
    chat: typeof participant.chat === 'boolean' ? participant.chat : undefined,
  };
}

export function toMeetingJoin(join: WireObject): MeetingJoin {
  const { livekit_url: livekitUrl, room_name: roomName } = join;
  return {
    meetingId: join.meeting_id,
    callSessionId: join.call_session_id || roomName,
    roomName,
    livekitUrl,
    participantIdentity: join.participant_identity,
    displayName: join.display_name,
    role: parseMeetingRole(join.role),
    // Only guests are given a credential of their own.
    identityKind: nonEmptyText(join.guest_jwt) ? 'guest' : 'user',
    inLobby: join.in_lobby === true,
    translationEnabled: join.translation_enabled !== false,
    sourceLanguage: join.source_language ?? undefined,
    canChat: join.can_chat !== false,
    canAttachFiles: join.can_attach_files !== false,
    canToggleTranslation: join.can_toggle_translation !== false,
    chatControl: parseMeetingControl(join.chat_control),
    guestLanguageControl: parseMeetingControl(join.guest_language_control),
    filesControl: parseMeetingControl(join.files_control),
    tokens: asRecords(join.tokens).map((token: WireObject) => ({
      token: token.token,
      language: token.language,
      expiresAt: token.expires_at,
      urlRtcBase: token.url_rtc_base || livekitUrl,
      roomName: token.room_name ?? roomName,
    })),
    activeParticipants: asRecords(join.active_participants).map(toMeetingParticipantRecord),
    guestJwt: nonEmptyText(join.guest_jwt),
    guestJwtExpiresAt: join.guest_jwt_expires_at ?? undefined,
  };
}

const USES = ['translate', 'subtitles', 'none'] as const;
const KEPT = ['nothing', 'transcript', 'resumen', 'resumen_y_acta'] as const;
const DEFAULT_KEPT_DAYS = 15;

export function toSubtitlesPolicy(policy: WireObject = {}): SubtitlesPolicy {
  const { use, account_keeps: accountKeeps, kept_days: keptDays } = policy;
  return {
    subtitles: policy.subtitles === true,
    translating: policy.translating === true,
    use: USES.find((known) => known === use) ?? 'none',
    can_change: policy.can_change === true,
    who_can_change: policy.who_can_change === 'anyone' ? 'anyone' : 'admins_only',
    kept: policy.kept === true,
    account_keeps: KEPT.find((known) => known === accountKeeps) ?? 'nothing',
    kept_days: typeof keptDays === 'number' && keptDays > 0 ? keptDays : DEFAULT_KEPT_DAYS,
  };
}

/** The service tells strangers neither who organizes the meeting nor where it stands. */
export function toMeetingPublicInfo(joinCode: string, meeting: WireObject): MeetingPublicInfo {
  return {
    joinCode,
    title: meeting.title,
    startsAt: meeting.starts_at,
    endsAt: meeting.ends_at,
    requiresPasscode: meeting.needs_passcode === true,
    guestsAllowed: meeting.guests_allowed !== false,
    lobbyEnabled: meeting.lobby_enabled !== false,
    translationEnabled: meeting.translation_enabled !== false,
    languages: [],
    status: 'scheduled',
  };
}

export function toLobbyEntry(entry: WireObject): LobbyEntry {
  return {
    participantIdentity: entry.participant_identity,
    displayName: readName(entry.display_name) ?? '',
    spokenLanguage: entry.spoken_language ?? undefined,
    listenLanguage: entry.listen_language ?? undefined,
    approxIp: entry.approx_ip ?? undefined,
    waitingSince: entry.waiting_since,
  };
}

/** What the person replied: as the meeting tells it, else as it stands in the list of its people. */
function resolveMyRsvp(
  answer: MeetingRsvp | undefined,
  participants: MeetingParticipantRecord[],
  ownUserId: string | undefined,
): MeetingRsvp | undefined {
  if (answer || !ownUserId) return answer;
  return participants.find(({ userId }) => userId === ownUserId)?.rsvp;
}

/** Also known before the window has got back its session. */
function storedUserId(): string | undefined {
  return nonEmptyText(asRecord(storage.getObject(USER_DATA_KEY)).id);
}
