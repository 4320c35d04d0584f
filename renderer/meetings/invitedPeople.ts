import type { MeetingParticipantRecord, MeetingRecord } from '../core/meetings';

/** Everybody but who organizes the meeting. */
export function invitedPeople({ participants }: MeetingRecord): MeetingParticipantRecord[] {
  return participants.filter(({ role }) => role !== 'organizer');
}
