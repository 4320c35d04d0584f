import { MEETING_JOIN_GRACE_MS, MEETING_MAX_DAYS_AHEAD } from '../../core/constants';
import type { MeetingRange, MeetingRecord } from '../../core/meetings';
import { serviceNow } from '../../core/times';
import { addDays, endOfDay, startOfDay } from '../dates';

/**
 * When meetings may start, and which ones are going on: by the service's clock, which lets people in.
 * One here that is days off keeps nobody out.
 */

const DEFAULT_RANGE_DAYS = 90;

/** The last moment at which a new meeting may start. */
export function scheduleWindowEnd(now = serviceNow()): number {
  return endOfDay(addDays(now, MEETING_MAX_DAYS_AHEAD));
}

export function isWithinScheduleWindow(start: number, now = serviceNow()): boolean {
  return start >= startOfDay(now) && start <= scheduleWindowEnd(now);
}

/** A meeting that is planned already may always be moved to an earlier time. */
export function isAllowedStart(start: number, currentStart: number, now = serviceNow()): boolean {
  return isWithinScheduleWindow(start, now) || start <= currentStart;
}

/** The bounds of a field for a date and a time. */
export function scheduleWindowStartInput(now = serviceNow()): string {
  return toInputValue(startOfDay(now));
}

export function scheduleWindowEndInput(now = serviceNow()): string {
  return toInputValue(scheduleWindowEnd(now));
}

type MeetingTimes = Pick<MeetingRecord, 'status' | 'startsAt' | 'endsAt'>;

export function isMeetingLive({ status, endsAt }: MeetingTimes, now = serviceNow()): boolean {
  return status === 'live' && now <= endsAt + MEETING_JOIN_GRACE_MS;
}

/** One that ended before its time can still be held at its time. */
export function isMeetingOver(
  { status, startsAt, endsAt }: MeetingTimes,
  now = serviceNow(),
): boolean {
  return now > endsAt + MEETING_JOIN_GRACE_MS || (status === 'ended' && now >= startsAt);
}

export function defaultMeetingRange(): MeetingRange {
  const today = startOfDay(serviceNow());
  return { from: addDays(today, -1), to: addDays(today, DEFAULT_RANGE_DAYS) };
}

/** What a field for a date and a time holds, in this computer's time zone. */
export function toInputValue(time: number): string {
  const date = new Date(time);
  const [month, day, hours, minutes] = [
    date.getMonth() + 1,
    date.getDate(),
    date.getHours(),
    date.getMinutes(),
  ].map((part) => String(part).padStart(2, '0'));
  const year = String(date.getFullYear()).padStart(4, '0');
  return `${year}-${month}-${day}T${hours}:${minutes}`;
}
