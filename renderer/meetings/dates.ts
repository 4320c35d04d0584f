import { formatDate, formatTimeHM } from '../core/times';

/**
 * Times are in milliseconds, days are those of this computer: by the calendar, since a day may have
 * 23 hours.
 */

export const MINUTES_PER_DAY = 24 * 60;

export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0);
}

export function noonOf(time: number): number {
  return new Date(time).setHours(12, 0, 0, 0);
}

export function endOfDay(time: number): number {
  return dayAfter(time, 1) - 1;
}

/** The same time of day. */
export function addDays(time: number, days: number): number {
  const date = new Date(time);
  return date.setDate(date.getDate() + days);
}

/** The beginning of another day. Where the clocks change at midnight, a day begins at one. */
export function dayAfter(time: number, days: number): number {
  return startOfDay(addDays(time, days));
}

/** Monday. */
export function weekStart(time: number): number {
  return dayAfter(time, -((new Date(time).getDay() + 6) % 7));
}

export function weekDays(time: number): number[] {
  const monday = weekStart(time);
  return [0, 1, 2, 3, 4, 5, 6].map((days) => dayAfter(monday, days));
}

/** By the clock on the wall: noon is minute 720 also on a day of 23 hours. */
export function minuteOfDay(time: number, dayStart: number, dayEnd: number): number {
  if (time <= dayStart) return 0;
  if (time >= dayEnd) return MINUTES_PER_DAY;
  const date = new Date(time);
  return date.getHours() * 60 + date.getMinutes();
}

/** The opposite of `minuteOfDay`. */
export function atMinuteOfDay(day: number, minute: number): number {
  return new Date(day).setHours(0, minute, 0, 0);
}

/** From one midnight to the next. */
export function allDayRangeOf(time: number): { start: number; end: number } {
  const start = startOfDay(time);
  return { start, end: dayAfter(start, 1) };
}

export function isAllDayRange(start: number, end: number): boolean {
  const day = allDayRangeOf(start);
  return start === day.start && end === day.end;
}

export function formatTimeRange(start: number, end: number, locale: string): string {
  return `${formatTimeHM(start, locale)} – ${formatTimeHM(end, locale)}`;
}

/** Such as "Lunes, 3 de marzo". */
export function formatLongDate(time: number, locale: string): string {
  const options = { weekday: 'long', day: 'numeric', month: 'long' } as const;
  return capitalized(formatDate(time, locale, options), locale);
}

/** Many languages write the names of days and months small. */
export function capitalized(name: string, locale: string): string {
  return name.charAt(0).toLocaleUpperCase(locale) + name.slice(1);
}
