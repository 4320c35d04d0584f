import { type MeetingRecord, withKnownPasscode } from '../../core/meetings';

/** In the order of their starts; after those that begin at the same time. */
export function insertMeetingByStart(
  list: MeetingRecord[],
  meeting: MeetingRecord,
): MeetingRecord[] {
  const others = withoutMeeting(list, meeting.id);
  const next = others.findIndex(({ startsAt }) => startsAt > meeting.startsAt);
  return others.toSpliced(next < 0 ? others.length : next, 0, meeting);
}

export function withoutMeeting(list: MeetingRecord[], id: string): MeetingRecord[] {
  return list.filter((meeting) => meeting.id !== id);
}

/** Many answers leave out who takes part, and a passcode is told only once. */
export function mergeMeeting(
  previous: MeetingRecord | undefined,
  fresh: MeetingRecord,
): MeetingRecord {
  if (!previous) return fresh;
  return {
    ...withKnownPasscode(fresh, previous),
    participants: fresh.participants.length > 0 ? fresh.participants : previous.participants,
  };
}
