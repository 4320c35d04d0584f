import type { TFunction } from 'i18next';
import { cachedDateTimeFormat, formatTimeHM } from '../../core/times';
import type { CallHistoryEntry } from './callHistoryApi';

export interface HistoryDay {
  key: string;
  /** Its beginning, where the person is. */
  date: Date;
  calls: CallHistoryEntry[];
}

/** In the order given: a day that comes back after another one gets a heading of its own. */
export function groupHistoryByDay(calls: CallHistoryEntry[]): HistoryDay[] {
  const days: HistoryDay[] = [];
  for (const call of calls) {
    const time = new Date(call.created_at ?? '');
    if (Number.isNaN(time.getTime())) continue;
    const key = historyDayKey(time);
    const last = days.at(-1);
    if (last?.key === key) last.calls.push(call);
    else days.push({ key, date: startOfDay(time), calls: [call] });
  }
  return days;
}

export function historyDayLabel(day: Date, today: Date, t: TFunction, language: string): string {
  const key = historyDayKey(day);
  if (key === historyDayKey(today)) return t('callHistory.today');
  if (key === historyDayKey(startOfDay(today, -1))) return t('callHistory.yesterday');
  const format = { day: 'numeric', month: 'long', year: 'numeric' } as const;
  return cachedDateTimeFormat(language, format).format(day);
}

export function historyTimeLabel(createdAt: string | undefined, language: string): string {
  return formatTimeHM(new Date(createdAt ?? ''), language);
}

/** Such as 2026-10-05. */
export function historyDayKey(time: Date): string {
  const [month, day] = [time.getMonth() + 1, time.getDate()];
  return [
    String(time.getFullYear()).padStart(4, '0'),
    ...[month, day].map((part) => String(part).padStart(2, '0')),
  ].join('-');
}

/** Days are counted by the calendar: one of them may have 23 or 25 hours. */
function startOfDay(time: Date, daysLater = 0): Date {
  return new Date(time.getFullYear(), time.getMonth(), time.getDate() + daysLater);
}
