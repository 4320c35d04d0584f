import type { MeetingRecord } from '../../../core/meetings';
import { endOfDay, isAllDayRange, MINUTES_PER_DAY, minuteOfDay, startOfDay } from '../../dates';
import { isLong, meetingsTouching } from '../shownDays';

/** Shorter meetings are drawn as if they lasted so long, so that they can be read and pressed. */
const MIN_BLOCK_MINUTES = 20;

/** A meeting, or the part of it that lies on one day. */
export interface DayBlock {
  meeting: MeetingRecord;
  startMinute: number;
  durationMinutes: number;
  /** Among the columns in which meetings at the same time share the day's width. */
  column: number;
  columnCount: number;
  continuesFromPreviousDay: boolean;
  continuesIntoNextDay: boolean;
}

export function splitAllDay(meetings: MeetingRecord[]) {
  const isAllDay = ({ startsAt, endsAt }: MeetingRecord) => isAllDayRange(startsAt, endsAt);
  return {
    timed: meetings.filter((meeting) => !isAllDay(meeting) && !isLong(meeting)),
    allDay: meetings.filter(isAllDay),
    long: meetings.filter(isLong),
  };
}

/** In the order in which they are drawn. */
export function layoutDayBlocks(meetings: MeetingRecord[], day: number): DayBlock[] {
  const [dayStart, dayEnd] = [startOfDay(day), endOfDay(day)];
  const blocks = meetingsTouching(meetings, dayStart, dayStart)
    .map((meeting) => placeInDay(meeting, dayStart, dayEnd))
    .sort(
      (one, other) =>
        one.startMinute - other.startMinute || other.durationMinutes - one.durationMinutes,
    );
  for (const cluster of clustersOf(blocks)) assignColumns(cluster);
  return blocks;
}

function placeInDay(meeting: MeetingRecord, dayStart: number, dayEnd: number): DayBlock {
  const { startsAt, endsAt } = meeting;
  const start = minuteOfDay(startsAt, dayStart, dayEnd);
  const span = minuteOfDay(endsAt, dayStart, dayEnd) - start;
  const durationMinutes = Math.max(span, MIN_BLOCK_MINUTES);
  return {
    meeting,
    startMinute: Math.min(start, MINUTES_PER_DAY - durationMinutes),
    durationMinutes,
    column: 0,
    columnCount: 1,
    continuesFromPreviousDay: startsAt < dayStart,
    continuesIntoNextDay: endsAt > dayEnd,
  };
}

/** Meetings that hang together by overlapping; those that only touch don't. */
function clustersOf(blocks: DayBlock[]): DayBlock[][] {
  const clusters: DayBlock[][] = [];
  let end = -1;
  for (const block of blocks) {
    if (block.startMinute >= end) clusters.push([]);
    clusters.at(-1)?.push(block);
    end = Math.max(end, endOf(block));
  }
  return clusters;
}

function assignColumns(cluster: DayBlock[]): void {
  /** The end of the last block in each. */
  const ends: number[] = [];
  for (const block of cluster) {
    const free = ends.findIndex((end) => end <= block.startMinute);
    block.column = free < 0 ? ends.length : free;
    ends[block.column] = endOf(block);
  }
  for (const block of cluster) block.columnCount = ends.length;
}

function endOf({ startMinute, durationMinutes }: DayBlock): number {
  return startMinute + durationMinutes;
}
