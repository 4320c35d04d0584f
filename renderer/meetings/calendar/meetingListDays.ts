import type { MeetingRecord } from '../../core/meetings';
import { startOfDay } from '../dates';
import { isMeetingOver } from '../store';

interface MeetingDay {
  date: number;
  meetings: MeetingRecord[];
}

export function visibleListMeetings(
  meetings: MeetingRecord[],
  now: number,
  showsPast: boolean,
): MeetingRecord[] {
  return showsPast ? meetings : meetings.filter((meeting) => !isMeetingOver(meeting, now));
}

export function countPastMeetings(meetings: MeetingRecord[], now: number): number {
  return meetings.filter((meeting) => isMeetingOver(meeting, now)).length;
}

/** A meeting of several days stands under its first one. */
export function groupByDay(meetings: MeetingRecord[]): MeetingDay[] {
  const days: MeetingDay[] = [];
  for (const meeting of meetings.toSorted((one, other) => one.startsAt - other.startsAt)) {
    const date = startOfDay(meeting.startsAt);
    const last = days.at(-1);
    if (last?.date === date) last.meetings.push(meeting);
    else days.push({ date, meetings: [meeting] });
  }
  return days;
}
