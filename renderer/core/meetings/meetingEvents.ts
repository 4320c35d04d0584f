import { asRecord, finiteNumber, readName, readText } from '../net';
import { type MeetingStatus, parseMeetingStatus } from './meetingValues';

/** Which meeting an event is about, and what the event tells of it. Times are in milliseconds. */
export interface MeetingRef {
  meetingId: string;
  joinCode?: string;
  title?: string;
  startsAt?: number;
  endsAt?: number;
  status?: MeetingStatus;
}

/** Somebody came into the meeting's room, or left it. */
interface MeetingParticipantRef extends MeetingRef {
  participantIdentity: string;
  displayName?: string;
  spokenLanguage?: string;
}

interface MeetingLanguageRef extends MeetingRef {
  participantIdentity: string;
  language: string;
}

/** How the translation of somebody goes. */
export interface MeetingTranslationStatus {
  meetingId: string;
  participantIdentity?: string;
  ok: boolean;
  language?: string;
  reason?: string;
}

/** Null for a payload that names no meeting. */
export function parseMeetingRef(payload: unknown): MeetingRef | null {
  const fields = asRecord(payload);
  const meetingId = readText(fields, 'meeting_id', 'meetingId');
  if (!meetingId) return null;
  return {
    meetingId,
    joinCode: readText(fields, 'join_code'),
    title: readText(fields, 'title'),
    startsAt: finiteNumber(fields.starts_at),
    endsAt: finiteNumber(fields.ends_at),
    status: fields.status == null ? undefined : parseMeetingStatus(fields.status),
  };
}

export function parseParticipantJoined(payload: unknown): MeetingParticipantRef | null {
  const meeting = parseMeetingRef(payload);
  const fields = asRecord(payload);
  const participantIdentity = readIdentity(fields);
  if (!meeting || !participantIdentity) return null;
  return {
    ...meeting,
    participantIdentity,
    displayName: readName(readText(fields, 'display_name', 'displayName')),
    spokenLanguage: readText(fields, 'spoken_language', 'spokenLanguage', 'language'),
  };
}

export function parseLanguageDeclared(payload: unknown): MeetingLanguageRef | null {
  const meeting = parseMeetingRef(payload);
  const fields = asRecord(payload);
  const participantIdentity = readIdentity(fields);
  const language = readText(fields, 'language');
  return meeting && participantIdentity && language
    ? { ...meeting, participantIdentity, language }
    : null;
}

export function parseTranslationStatus(payload: unknown): MeetingTranslationStatus | null {
  const fields = asRecord(payload);
  const meetingId = parseMeetingRef(payload)?.meetingId;
  if (!meetingId) return null;
  return {
    meetingId,
    participantIdentity: readIdentity(fields),
    ok: fields.ok !== false,
    language: readText(fields, 'language', 'spoken_language'),
    reason: readText(fields, 'reason', 'error', 'message'),
  };
}

function readIdentity(fields: Record<string, unknown>): string | undefined {
  return readText(fields, 'participant_identity', 'participantIdentity');
}
