/*
 * Checks the sums behind the grid without drawing anything: how meetings become blocks with
 * columns, and how a drag or a key step becomes new times. The helpers turn texts such as
 * "09:00–10:00" into meetings and blocks back into texts, so that a case reads as what goes in and
 * what comes out. Cases about clock changes set a time zone first and build their dates after it,
 * since midnight depends on the zone.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { MeetingRecord } from '../../../core/meetings';
import { addDays, atMinuteOfDay, dayAfter, isAllDayRange, weekDays } from '../../dates';
import { drawnTimes, movedTimes, resizedTimes, steppedTimes, stretchedTimes } from './draggedTimes';
import { type DayBlock, layoutDayBlocks, splitAllDay } from './layoutDayBlocks';
import { clampDurationMinutes, clampStartMinute, drawnRange } from './minutes';

afterEach(() => vi.unstubAllEnvs());

/** Such as "10:30", on the day given or the one after it ("+02:00"). */
function at(day: number, clock: string): number {
  const [hours = 0, minutes = 0] = clock.replace('+', '').split(':').map(Number);
  // "24:00" becomes minute 1440 of the day itself, and "+24:00" the same minute of the next one.
  return atMinuteOfDay(clock.startsWith('+') ? addDays(day, 1) : day, hours * 60 + minutes);
}

/**
 * The range is also the id, so that an expected text names its meeting. It is split at an en dash;
 * a hyphen would leave the end empty.
 */
function meet(day: number, range: string): MeetingRecord {
  const [from = '', to = ''] = range.split('–');
  return { id: range, startsAt: at(day, from), endsAt: at(day, to) } as MeetingRecord;
}

/** Each as its meeting, the minutes where it is drawn, and its column of how many. */
function layout(day: number, ranges: string[], shownDay = day): string[] {
  // Meetings lie on `day` even when another day is shown, which is how a test looks at the part
  // after midnight.
  const meetings = ranges.map((range) => meet(day, range));
  return layoutDayBlocks(meetings, shownDay).map(
    ({ meeting, startMinute: start, durationMinutes, column, columnCount, ...continues }) => {
      const before = continues.continuesFromPreviousDay ? '<' : '';
      const after = continues.continuesIntoNextDay ? '>' : '';
      const place = `${clock(start)}–${clock(start + durationMinutes)}`;
      return `${meeting.id} ${before}${place}${after} ${column}/${columnCount}`;
    },
  );
}

/**
 * Minute 1440 stays "24:00", which tells the end of a day from its beginning.
 */
function clock(minutes: number): string {
  const parts = [Math.floor(minutes / 60), minutes % 60];
  return parts.map((part) => String(part).padStart(2, '0')).join(':');
}

describe('the blocks of a day', () => {
  // Months count from zero, so this is 8 October.
  const day = new Date(2026, 9, 8).getTime();

  it.each([
    {
      what: 'share the width only while they overlap',
      meetings: ['09:00–10:00', '09:30–10:30', '10:00–11:00'],
      blocks: [
        '09:00–10:00 09:00–10:00 0/2',
        '09:30–10:30 09:30–10:30 1/2',
        '10:00–11:00 10:00–11:00 0/2',
      ],
    },
    {
      what: 'have it for themselves when they only touch',
      meetings: ['10:00–11:00', '09:00–10:00'],
      blocks: ['09:00–10:00 09:00–10:00 0/1', '10:00–11:00 10:00–11:00 0/1'],
    },
    {
      what: 'begin with the longer one',
      meetings: ['09:00–09:30', '09:00–10:00'],
      blocks: ['09:00–10:00 09:00–10:00 0/2', '09:00–09:30 09:00–09:30 1/2'],
    },
    {
      what: 'are long enough to be read',
      meetings: ['08:00–08:05', '08:15–08:20', '23:55–24:00'],
      blocks: [
        '08:00–08:05 08:00–08:20 0/2',
        '08:15–08:20 08:15–08:35 1/2',
        '23:55–24:00 23:40–24:00> 0/1',
      ],
    },
    {
      what: 'end with the day',
      meetings: ['22:00–+02:00', '+00:00–+01:00'],
      blocks: ['22:00–+02:00 22:00–24:00> 0/1'],
    },
  ])('$what', ({ meetings, blocks }) => {
    // In the first case the third meeting takes column 0 again, free since 10:00, but still counts
    // two columns because it overlaps the second. Drawn for 20 minutes, 08:00–08:05 reaches 08:20
    // and so overlaps 08:15. The one at 23:55 is pulled back to 1440 - 20, which is 23:40.
    expect(layout(day, meetings)).toEqual(blocks);
  });

  it('go on where the day before them ended', () => {
    const blocks = ['22:00–+02:00 <00:00–02:00 0/1'];
    // The meeting that ends exactly at midnight has no part on the next day.
    expect(layout(day, ['22:00–+02:00', '23:00–24:00'], addDays(day, 1))).toEqual(blocks);
  });

  it.each([
    ['Europe/Madrid', [2027, 2, 28], 23],
    ['Europe/Madrid', [2026, 9, 25], 25],
    ['America/Santiago', [2026, 8, 6], 23],
    ['Asia/Kathmandu', [2026, 9, 8], 24],
  ] as const)('follow the clock on the wall in %s on %j, %i hours long', (zone, date, hours) => {
    vi.stubEnv('TZ', zone);
    const [year, month, dayOfMonth] = date;
    const longDay = new Date(year, month, dayOfMonth).getTime();
    // In Santiago the clocks skip midnight on this date, so the day begins at 01:00.
    const beginsLate = new Date(longDay).getHours() > 0;
    const nextDay = dayAfter(longDay, 1);
    expect((nextDay - longDay) / 3_600_000).toBe(hours);
    // Blocks follow wall time, not time elapsed: 10:00 is minute 600 even when only nine hours
    // have passed since midnight.
    expect(layout(longDay, ['10:00–11:30', '23:00–24:00'])).toEqual([
      '10:00–11:30 10:00–11:30 0/1',
      '23:00–24:00 23:00–24:00> 0/1',
    ]);
    expect(isAllDayRange(longDay, nextDay)).toBe(true);
    // On a day of 23 or 25 hours, 24 hours end at another time than midnight.
    expect(isAllDayRange(longDay, longDay + 24 * 3_600_000)).toBe(hours === 24);
    const week = weekDays(longDay);
    expect(week.map((one) => new Date(one).getDay())).toEqual([1, 2, 3, 4, 5, 6, 0]);
    expect(week.filter((one) => new Date(one).getHours() > 0)).toHaveLength(beginsLate ? 1 : 0);
  });
});

it('keeps meetings of one whole day, and longer ones, apart from the others', () => {
  const day = new Date(2026, 9, 8).getTime();
  const meetings = ['00:00–24:00', '00:00–23:59', '00:00–+24:00'].map((one) => meet(day, one));
  // One minute short of midnight is enough to count as timed, and a second whole day makes a
  // meeting long.
  const { allDay, timed, long } = splitAllDay(meetings);
  expect([allDay, timed, long].map((list) => list.map(({ id }) => id))).toEqual([
    ['00:00–24:00'],
    ['00:00–23:59'],
    ['00:00–+24:00'],
  ]);
});

describe('a drag', () => {
  it.each([
    ['10:07', '10:07', '10:00–10:15'],
    ['10:07', '08:55', '09:00–10:00'],
    ['10:07', '08:52', '08:45–10:00'],
    ['23:58', '23:59', '23:45–24:00'],
  ])('from %s to %s draws %s', (from, to, drawn) => {
    // Day 0 is only a day to count on; taking its midnight away leaves plain minutes.
    const minutes = (text: string) => at(0, text) / 60_000 - at(0, '00:00') / 60_000;
    // Both ends snap to quarters before they are compared: 08:55 goes to 09:00, but 08:52 to
    // 08:45. At 23:58 and 23:59 both become 24:00, and the least length of 15 minutes pushes the
    // start back to 23:45.
    const { startMinute, durationMinutes } = drawnRange(minutes(from), minutes(to));
    expect(`${clock(startMinute)}–${clock(startMinute + durationMinutes)}`).toBe(drawn);
  });

  it('stays inside the day', () => {
    expect(clock(clampStartMinute(23 * 60 + 30, 90))).toBe('22:30');
    expect(clampStartMinute(-20, 90)).toBe(0);
    expect(clampDurationMinutes(22 * 60, 26 * 60)).toBe(120);
    // An end before the start still leaves the least length.
    expect(clampDurationMinutes(9 * 60, 8 * 60)).toBe(15);
  });

  it('means the same length on days on which the clocks change', () => {
    vi.stubEnv('TZ', 'Europe/Madrid');
    const [spring, autumn] = [new Date(2027, 2, 28).getTime(), new Date(2026, 9, 25).getTime()];
    const hour = 3_600_000;
    const meeting = { startsAt: at(spring, '00:30'), endsAt: at(spring, '03:30') };
    const moved = movedTimes(meeting, autumn, 10 * 60);
    // From 00:30 to 03:30 only two hours pass in spring, as one is skipped, so the moved meeting
    // ends at 12:00 and not at 13:00.
    expect(moved).toEqual({ startsAt: at(autumn, '10:00'), endsAt: at(autumn, '12:00') });
    // From two to three there is nothing on that day.
    const drawn = drawnTimes(spring, { startMinute: 2 * 60, durationMinutes: 60 });
    expect(drawn).toEqual({ startsAt: at(spring, '03:00'), endsAt: at(spring, '04:00') });
    // The second half past two of that night.
    const startsAt = at(autumn, '02:30') + hour;
    // Looked up on the wall, 02:45 is the first one of that night and lies before the start, so
    // the length is added as elapsed time instead.
    expect(resizedTimes(startsAt, 15).endsAt).toBe(startsAt + hour / 4);
  });

  it('leads with the keys over the hour that is missing in spring', () => {
    vi.stubEnv('TZ', 'Europe/Madrid');
    const spring = new Date(2027, 2, 28).getTime();
    const blockOf = (range: string) =>
      layoutDayBlocks([meet(spring, range)], spring)[0] as DayBlock;
    const earlier = steppedTimes(blockOf('03:00–04:00'), -15);
    // A quarter before 03:00 would be 02:45, which doesn't exist and turns into 03:45, the wrong
    // way. The step is then taken in elapsed time, to 01:45, and the meeting keeps its one hour.
    expect(earlier).toEqual({ startsAt: at(spring, '01:45'), endsAt: at(spring, '03:45') });
    const shorter = stretchedTimes(blockOf('01:00–03:00'), -15);
    expect(shorter?.endsAt).toBe(at(spring, '01:45'));
    // Only 15 minutes really pass between 01:45 and 03:00, so one step less would leave no length
    // at all.
    expect(stretchedTimes(blockOf('01:45–03:00'), -15)).toBeUndefined();
  });
});
