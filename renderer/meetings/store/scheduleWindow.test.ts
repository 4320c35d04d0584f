import { afterEach, expect, it } from 'vitest';
import { MEETING_JOIN_GRACE_MS, MEETING_MAX_DAYS_AHEAD } from '../../core/constants';
import { learnServiceClock } from '../../core/times';
import {
  isAllowedStart,
  isMeetingLive,
  isMeetingOver,
  isWithinScheduleWindow,
  scheduleWindowEnd,
  scheduleWindowEndInput,
  scheduleWindowStartInput,
} from './scheduleWindow';

const now = new Date(2027, 0, 5, 15, 30).getTime();
const midnight = new Date(2027, 0, 5).getTime();
const TWO_DAYS = 2 * 24 * 3_600_000;

afterEach(() => learnServiceClock(Date.now()));

it('lets meetings start from today on, for as many days as can be planned', () => {
  const end = new Date(2027, 0, 5 + MEETING_MAX_DAYS_AHEAD, 23, 59, 59, 999).getTime();
  expect(scheduleWindowEnd(now)).toBe(end);
  const times = [midnight - 1, midnight, end, end + 1];
  expect(times.map((time) => isWithinScheduleWindow(time, now))).toEqual([
    false,
    true,
    true,
    false,
  ]);
  expect(isAllowedStart(midnight - 1, midnight, now)).toBe(true);
  expect(isAllowedStart(end + 2, end + 1, now)).toBe(false);
  expect(scheduleWindowStartInput(now)).toBe('2027-01-05T00:00');
  expect(scheduleWindowEndInput(now)).toMatch(/^2028-01-05T23:59$/);
});

it.each([
  ['live', now + 1, now, true, false],
  ['live', now - MEETING_JOIN_GRACE_MS - 1, now - 5, false, true],
  ['ended', now + 2, now + 1, false, false],
  ['ended', now + 2, now, false, true],
  ['scheduled', now - MEETING_JOIN_GRACE_MS, now - 5, false, false],
] as const)('a meeting that is %s until %d', (status, endsAt, startsAt, isLive, isOver) => {
  const meeting = { status, startsAt, endsAt };
  expect([isMeetingLive(meeting, now), isMeetingOver(meeting, now)]).toEqual([isLive, isOver]);
});

it.each([-TWO_DAYS, TWO_DAYS])(
  'goes by the clock of the service, also where it is %d ms ahead',
  (leadMs) => {
    const time = Date.now() + leadMs;
    learnServiceClock(time);
    const meeting = { status: 'live', startsAt: time, endsAt: time + 3_600_000 } as const;
    expect([isMeetingLive(meeting), isMeetingOver(meeting)]).toEqual([true, false]);
    expect(isMeetingOver({ ...meeting, endsAt: time - TWO_DAYS / 2 })).toBe(true);
    expect([time, time - TWO_DAYS].map((start) => isWithinScheduleWindow(start))).toEqual([
      true,
      false,
    ]);
  },
);
