import { formatLocale } from '../helpers';
import { localTimeZone } from './localTimeZone';

const formats = new Map<string, Intl.DateTimeFormat>();

/** Making a formatter takes long; one for each language and form is enough. */
export function cachedDateTimeFormat(
  locale: string,
  options: Intl.DateTimeFormatOptions,
): Intl.DateTimeFormat {
  // A formatter would stay in the zone where it was made.
  const zoned = { timeZone: localTimeZone(), ...options };
  const key = `${locale}|${JSON.stringify(zoned)}`;
  const format = formats.get(key) ?? new Intl.DateTimeFormat(formatLocale(locale), zoned);
  formats.set(key, format);
  return format;
}

/** Hours and minutes, as the language writes them; nothing for a time that is none. */
export function formatTimeHM(time: number | Date, locale: string): string {
  return formatDate(time, locale, { hour: '2-digit', minute: '2-digit' });
}

/** With seconds. */
export function formatTimeHMS(time: number | Date, locale: string): string {
  return formatDate(time, locale, { hour: '2-digit', minute: '2-digit', second: '2-digit' });
}

/** With the day, for what may be long ago. */
export function formatDayAndTime(time: number | Date, locale: string): string {
  return formatDate(time, locale, { dateStyle: 'full', timeStyle: 'short' });
}

/** In whatever form; nothing for a time that is none. */
export function formatDate(
  time: number | Date,
  locale: string,
  options: Intl.DateTimeFormatOptions,
): string {
  const date = new Date(time);
  // The engine's formats throw for it, and would take the whole screen along.
  return Number.isNaN(date.getTime()) ? '' : cachedDateTimeFormat(locale, options).format(date);
}
