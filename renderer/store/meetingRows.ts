import type { Flag, MeetingParticipantRow, MeetingRow } from '../../bridge';
import type { MeetingParticipantRecord, MeetingRecord } from '../core/meetings';
import {
  type MeetingRole,
  type MeetingRsvp,
  type MeetingStatus,
  parseMeetingControl,
} from '../core/meetings';
import { asTexts, resolveAvatarUrl, safeJsonParse } from '../core/net';

export function toMeetingRow(meeting: MeetingRecord): MeetingRow {
  return {
    id: meeting.id,
    join_code: meeting.joinCode,
    title: meeting.title,
    description: meeting.description ?? null,
    organizer_user_id: meeting.organizerUserId,
    organizer_name: meeting.organizerName ?? null,
    starts_at: meeting.startsAt,
    ends_at: meeting.endsAt,
    timezone: meeting.timezone,
    recurrence: meeting.recurrence ?? null,
    join_url: meeting.joinUrl,
    passcode: meeting.passcode ?? null,
    passcode_made_at: meeting.passcodeMadeAt ?? null,
    lobby_enabled: toFlag(meeting.lobbyEnabled),
    guests_allowed: toFlag(meeting.guestsAllowed),
    translation_enabled: toFlag(meeting.translationEnabled),
    translation_control: meeting.translationControl ?? 'organizer',
    link_enabled: toFlag(meeting.linkEnabled ?? true),
    languages: JSON.stringify(meeting.languages ?? []),
    status: meeting.status,
    my_rsvp: meeting.myRsvp ?? null,
    created_at: meeting.createdAt,
    updated_at: meeting.updatedAt,
    deleted_at: null,
  };
}

export function toMeetingRecord(
  row: MeetingRow,
  participants: MeetingParticipantRecord[],
): MeetingRecord {
  return {
    id: row.id,
    joinCode: row.join_code,
    title: row.title,
    description: row.description ?? undefined,
    organizerUserId: row.organizer_user_id,
    organizerName: row.organizer_name ?? undefined,
    startsAt: row.starts_at,
    endsAt: row.ends_at,
    timezone: row.timezone,
    recurrence: row.recurrence ?? undefined,
    joinUrl: row.join_url,
    passcode: row.passcode ?? undefined,
    passcodeMadeAt: row.passcode_made_at ?? undefined,
    lobbyEnabled: row.lobby_enabled === 1,
    guestsAllowed: row.guests_allowed === 1,
    translationEnabled: row.translation_enabled === 1,
    translationControl: parseMeetingControl(row.translation_control) ?? 'organizer',
    linkEnabled: row.link_enabled === 1,
    languages: asTexts(safeJsonParse(row.languages ?? '')),
    status: row.status as MeetingStatus,
    myRsvp: (row.my_rsvp as MeetingRsvp | null) ?? undefined,
    participants,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}

export function toParticipantRow(
  meetingId: string,
  participant: MeetingParticipantRecord,
): MeetingParticipantRow {
  return {
    meeting_id: meetingId,
    participant_key: participant.key,
    user_id: participant.userId ?? null,
    email: participant.email ?? null,
    display_name: participant.displayName ?? null,
    avatar_url: participant.avatarUrl ?? null,
    role: participant.role,
    rsvp: participant.rsvp ?? null,
  };
}

export function toParticipantRecord(row: MeetingParticipantRow): MeetingParticipantRecord {
  return {
    key: row.participant_key,
    userId: row.user_id ?? undefined,
    email: row.email ?? undefined,
    displayName: row.display_name ?? undefined,
    avatarUrl: resolveAvatarUrl(row.avatar_url),
    role: row.role as MeetingRole,
    rsvp: (row.rsvp as MeetingRsvp | null) ?? undefined,
  };
}

function toFlag(value: boolean): Flag {
  return value ? 1 : 0;
}
