import { logger } from '../../../core/log';
import type { MeetingJoin, WireObject } from '../../../core/meetings';
import { asRecord, nonEmptyText } from '../../../core/net';
import { toGuestJoin } from './guestRecords';

/** The guest who waits. */
interface Expected {
  meetingId: string;
  displayName: string;
  participantIdentity?: string;
}

/** The way into the room, when the admission is for this guest and opens one. */
export function checkAdmission(payload: unknown, expected: Expected): MeetingJoin | null {
  const admission = asRecord(payload) as WireObject;
  const { meeting_id: meetingId, participant_identity: identity, tokens } = admission;
  if (Object.keys(admission).length === 0) return null;
  if (meetingId !== expected.meetingId) {
    logger.general.warn(
      `[Guest] Admission dropped: it is for meeting ${meetingId}, not ${expected.meetingId}`,
    );
    return null;
  }
  if (expected.participantIdentity && identity !== expected.participantIdentity) {
    logger.general.warn(
      `[Guest] Admission dropped: it names ${identity}, not ${expected.participantIdentity}`,
    );
    return null;
  }
  const { livekit_url: livekitUrl, room_name: roomName } = admission;
  const usable = (Array.isArray(tokens) ? tokens : []).filter(
    (entry) => entry?.token && (entry.url_rtc_base || livekitUrl),
  );
  if (usable.length === 0 || !nonEmptyText(roomName)) return null;
  return {
    ...toGuestJoin({ ...admission, tokens: usable }),
    displayName: admission.display_name || expected.displayName,
    role: 'attendee',
    inLobby: false,
    sourceLanguage: admission.source_language ?? undefined,
  };
}

/** One that names nobody is for everybody who waits for the meeting. */
export function isDenialForMe(
  payload: unknown,
  { meetingId, participantIdentity }: Omit<Expected, 'displayName'>,
): boolean {
  const { meeting_id: deniedMeeting, participant_identity: denied } = asRecord(payload);
  if (deniedMeeting !== meetingId) return false;
  return !participantIdentity || typeof denied !== 'string' || denied === participantIdentity;
}
