import { type MeetingRole, parseMeetingRef, parseMeetingRole } from '../../core/meetings';
import { asRecord, nonEmptyText } from '../../core/net';

/** Somebody's role in the meeting has changed. */
interface RoleEvent {
  identidad: string;
  papel: MeetingRole;
  /** The identity of who changed it. */
  porQuien?: string;
}

/** What somebody may do in the meeting's chat, beside its rule for all; absent where that holds. */
interface PermissionEvent {
  identidad: string;
  chat?: boolean;
  files?: boolean;
  porQuien?: string;
}

export function parseRoleEvent(payload: unknown, meetingId: string): RoleEvent | null {
  const { participant_identity: identidad, role, set_by } = asRecord(payload);
  if (typeof identidad !== 'string' || !identidad || isOfAnother(payload, meetingId)) return null;
  return { identidad, papel: parseMeetingRole(role), porQuien: nonEmptyText(set_by) };
}

export function parsePermissionEvent(payload: unknown, meetingId: string): PermissionEvent | null {
  const { participant_identity: identidad, chat, files, set_by } = asRecord(payload);
  if (typeof identidad !== 'string' || !identidad || isOfAnother(payload, meetingId)) return null;
  return { identidad, chat: flag(chat), files: flag(files), porQuien: nonEmptyText(set_by) };
}

/** Not every service says which meeting it is about. */
function isOfAnother(payload: unknown, meetingId: string): boolean {
  return (parseMeetingRef(payload)?.meetingId ?? meetingId) !== meetingId;
}

function flag(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined;
}
