import { cachedDateTimeFormat } from '../../core/times';
import { addDays, capitalized, dayAfter, startOfDay, weekDays, weekStart } from '../dates';

export function isSameDay(one: number, other: number): boolean {
  return startOfDay(one) === startOfDay(other);
}

export function isSameMonth(one: number, other: number): boolean {
  const [first, second] = [new Date(one), new Date(other)];
  return first.getMonth() === second.getMonth() && first.getFullYear() === second.getFullYear();
}

/** The same day of the month, or the last one of a shorter month. */
export function addMonths(time: number, months: number): number {
  const date = new Date(time);
  const day = date.getDate();
  date.setDate(1);
  date.setMonth(date.getMonth() + months);
  const lastDay = new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate();
  return date.setDate(Math.min(day, lastDay));
}

/** Six weeks, whatever the month. */
export function monthGrid(time: number): number[] {
  const first = weekStart(addDays(time, 1 - new Date(time).getDate()));
  return Array.from({ length: 42 }, (_, days) => dayAfter(first, days));
}

export function weekdayShort(day: number, locale: string): string {
  return cachedDateTimeFormat(locale, { weekday: 'short' }).format(day);
}

/** From Monday on, two letters each. */
export function weekdayInitials(locale: string): string[] {
  const days = weekDays(Date.now());
  const initials = days.map((day) => weekdayShort(day, locale).slice(0, 2));
  // Where all names begin with the article, each has a letter of its own.
  if (new Set(initials).size > 1) return initials;
  return days.map((day) => cachedDateTimeFormat(locale, { weekday: 'narrow' }).format(day));
}

export function formatMonthName(time: number, locale: string): string {
  return capitalized(cachedDateTimeFormat(locale, { month: 'long' }).format(time), locale);
}

export function formatYear(time: number, locale: string): string {
  return cachedDateTimeFormat(locale, { year: 'numeric' }).format(time);
}

/** Such as "5 – 11 oct 2026", or "28 sept – 4 oct 2026". It breaks between the two dates only. */
export function formatRangeLabel(first: number, last: number, locale: string): string {
  const month = isSameMonth(first, last) ? undefined : 'short';
  const start = cachedDateTimeFormat(locale, { day: 'numeric', month }).format(first);
  const options = { day: 'numeric', month: 'short', year: 'numeric' } as const;
  const end = cachedDateTimeFormat(locale, options).format(last);
  return [start, end].map((date) => date.replaceAll(' ', '\u00A0')).join('\u00A0– ');
}
