import type { MeetingRecord } from '../../../core/meetings';
import { atMinuteOfDay, endOfDay, minuteOfDay, startOfDay } from '../../dates';
import type { MinuteRange } from './minutes';

/** What minutes on the grid mean for a meeting. */

export interface MeetingTimes {
  startsAt: number;
  endsAt: number;
}

/** It lasts exactly as long as before. */
export function movedTimes(meeting: MeetingTimes, day: number, startMinute: number): MeetingTimes {
  const startsAt = atMinuteOfDay(day, startMinute);
  return { startsAt, endsAt: startsAt + meeting.endsAt - meeting.startsAt };
}

export function resizedTimes(startsAt: number, durationMinutes: number): MeetingTimes {
  const startMinute = minuteOfDay(startsAt, startOfDay(startsAt), endOfDay(startsAt));
  const endsAt = atMinuteOfDay(startsAt, startMinute + durationMinutes);
  // When the clocks go back, an hour comes twice, and the end may be looked for in the first one.
  return { startsAt, endsAt: endsAt > startsAt ? endsAt : startsAt + durationMinutes * 60_000 };
}

export function drawnTimes(day: number, range: MinuteRange): MeetingTimes {
  return resizedTimes(atMinuteOfDay(day, range.startMinute), range.durationMinutes);
}

/** The meetings as they will be when the drag ends here. */
export function replaceMeetingTimes(
  meetings: MeetingRecord[],
  id: string,
  times: MeetingTimes,
): MeetingRecord[] {
  return meetings.map((meeting) => (meeting.id === id ? { ...meeting, ...times } : meeting));
}
