import { asRecord, type MeetingStatus, parseMeetingStatus } from '../net';

/** Which meeting an event is about, and what the event tells of it. Times are in milliseconds. */
export interface MeetingRef {
  meetingId: string;
  joinCode?: string;
  title?: string;
  startsAt?: number;
  endsAt?: number;
  status?: MeetingStatus;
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
    startsAt: readNumber(fields, 'starts_at'),
    endsAt: readNumber(fields, 'ends_at'),
    status: fields.status == null ? undefined : parseMeetingStatus(fields.status),
  };
}

function readText(fields: Record<string, unknown>, ...names: string[]): string | undefined {
  const values = names.map((name) => fields[name]);
  return values.find((value): value is string => typeof value === 'string' && value.trim() !== '');
}

function readNumber(fields: Record<string, unknown>, name: string): number | undefined {
  const value = fields[name];
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}
