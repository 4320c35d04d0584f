import { cachedDateTimeFormat, formatTimeHM } from '../core/times';

/**
 * Times are in milliseconds, days are those of this computer: by the calendar, since a day may have
 * 23 hours.
 */

export function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0);
}

export function endOfDay(time: number): number {
  return new Date(time).setHours(23, 59, 59, 999);
}

/** The same time of day. */
export function addDays(time: number, days: number): number {
  const date = new Date(time);
  return date.setDate(date.getDate() + days);
}

export function formatTimeRange(start: number, end: number, locale: string): string {
  return `${formatTimeHM(start, locale)} – ${formatTimeHM(end, locale)}`;
}

/** Such as "Lunes, 3 de marzo". */
export function formatLongDate(time: number, locale: string): string {
  const options = { weekday: 'long', day: 'numeric', month: 'long' } as const;
  const text = cachedDateTimeFormat(locale, options).format(time);
  return text.charAt(0).toLocaleUpperCase(locale) + text.slice(1);
}
