import { MEETING_JOIN_GRACE_MS, MEETING_MAX_DAYS_AHEAD } from '../../core/constants';
import type { MeetingRange, MeetingRecord } from '../../core/meetings';

/**
 * When meetings may start, and which ones are going on. Times are in milliseconds, days are those of
 * this computer: by the calendar, since a day may have 23 hours.
 */

const DEFAULT_RANGE_DAYS = 90;

export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0);
}

/** The last moment at which a new meeting may start. */
export function scheduleWindowEnd(now = Date.now()): number {
  return new Date(midnightAfter(now, MEETING_MAX_DAYS_AHEAD)).setHours(23, 59, 59, 999);
}

export function isWithinScheduleWindow(start: number, now = Date.now()): boolean {
  return start >= startOfDay(now) && start <= scheduleWindowEnd(now);
}

/** A meeting that is planned already may always be moved to an earlier time. */
export function isAllowedStart(start: number, currentStart: number, now = Date.now()): boolean {
  return isWithinScheduleWindow(start, now) || start <= currentStart;
}

/** The bounds of a field for a date and a time. */
export function scheduleWindowStartInput(now = Date.now()): string {
  return toInputValue(startOfDay(now));
}

export function scheduleWindowEndInput(now = Date.now()): string {
  return toInputValue(scheduleWindowEnd(now));
}

type MeetingTimes = Pick<MeetingRecord, 'status' | 'startsAt' | 'endsAt'>;

export function isMeetingLive({ status, endsAt }: MeetingTimes, now = Date.now()): boolean {
  return status === 'live' && now <= endsAt + MEETING_JOIN_GRACE_MS;
}

/** One that ended before its time can still be held at its time. */
export function isMeetingOver(
  { status, startsAt, endsAt }: MeetingTimes,
  now = Date.now(),
): boolean {
  return now > endsAt + MEETING_JOIN_GRACE_MS || (status === 'ended' && now >= startsAt);
}

export function defaultMeetingRange(): MeetingRange {
  const now = Date.now();
  return { from: midnightAfter(now, -1), to: midnightAfter(now, DEFAULT_RANGE_DAYS) };
}

function midnightAfter(now: number, days: number): number {
  const day = new Date(startOfDay(now));
  return day.setDate(day.getDate() + days);
}

function toInputValue(time: number): string {
  const date = new Date(time);
  const [month, day, hours, minutes] = [
    date.getMonth() + 1,
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
  ].map((part) => String(part).padStart(2, '0'));
  return `${date.getFullYear()}-${month}-${day}T${hours}:${minutes}`;
}
