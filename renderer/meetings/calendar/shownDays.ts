import type { MeetingRange, MeetingRecord } from '../../core/meetings';
import { addDays, endOfDay, startOfDay, weekDays } from '../dates';
import type { CalendarView } from '../store';

/** So far the list looks beyond its week. */
export const LIST_RANGE_DAYS = 30;

export function shownDays(view: CalendarView, selectedDate: number): number[] {
  return view === 'day' ? [startOfDay(selectedDate)] : weekDays(selectedDate);
}

/** A little more than what is shown. */
export function rangeToLoad(view: CalendarView, first: number, last: number): MeetingRange {
  return { from: addDays(first, -1), to: addDays(last, view === 'list' ? LIST_RANGE_DAYS : 2) };
}

export function meetingsTouching(meetings: MeetingRecord[], first: number, last: number) {
  const end = endOfDay(last);
  return meetings.filter(({ startsAt, endsAt }) => endsAt > first && startsAt <= end);
}

/** A meeting counts on every day that it touches, unless it is a long one. */
export function countOfDay(meetings: MeetingRecord[], day: number): number {
  return meetingsTouching(meetings, day, day).filter(
    (meeting) => meeting.status !== 'cancelled' && !isLong(meeting),
  ).length;
}

/**
 * Longer than any day, also one on which the clocks go back. Anybody can invite to one of a hundred
 * years, which would fill every day.
 */
export function isLong({ startsAt, endsAt }: MeetingRecord): boolean {
  return endsAt - startsAt > 25 * 3_600_000;
}
