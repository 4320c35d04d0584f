import type { MeetingRecord } from '../../../core/meetings';
import { atMinuteOfDay, endOfDay, minuteOfDay, startOfDay } from '../../dates';
import type { DayBlock } from './layoutDayBlocks';
import { clampDurationMinutes, clampStartMinute, type MinuteRange } from './minutes';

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

/** Earlier or later by a step of minutes. Like the next one, nothing when that changes nothing. */
export function steppedTimes(
  { meeting, startMinute, durationMinutes }: DayBlock,
  step: number,
): MeetingTimes | undefined {
  const moved = clampStartMinute(startMinute + step, durationMinutes);
  if (moved === startMinute) return undefined;
  const { startsAt: before, endsAt } = meeting;
  const startsAt = stepTo(atMinuteOfDay(before, moved), before, step);
  return { startsAt, endsAt: startsAt + endsAt - before };
}

/** Longer or shorter by a step of minutes. */
export function stretchedTimes(
  { meeting, startMinute, durationMinutes, continuesIntoNextDay }: DayBlock,
  step: number,
): MeetingTimes | undefined {
  const duration = clampDurationMinutes(startMinute, startMinute + durationMinutes + step);
  if (continuesIntoNextDay || duration === durationMinutes) return undefined;
  const { startsAt } = meeting;
  const endsAt = stepTo(resizedTimes(startsAt, duration).endsAt, meeting.endsAt, step);
  return endsAt > startsAt ? { startsAt, endsAt } : undefined;
}

/** In the night when the clocks change, the next time on the wall may lie on the wrong side. */
function stepTo(next: number, time: number, step: number): number {
  return Math.sign(next - time) === Math.sign(step) ? next : time + step * 60_000;
}

/** The meetings as they will be when the drag ends here. */
export function replaceMeetingTimes(
  meetings: MeetingRecord[],
  id: string,
  times: MeetingTimes,
): MeetingRecord[] {
  return meetings.map((meeting) => (meeting.id === id ? { ...meeting, ...times } : meeting));
}
