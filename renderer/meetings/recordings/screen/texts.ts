import type { ParseKeys, TFunction } from 'i18next';
import { cachedDateTimeFormat } from '../../../core/times';
import type { MeetingRecording } from '../../../store';
import { formatTimeRange, startOfDay } from '../../dates';
import { recordingCapSeconds } from '../recorder';

/** "0:59", "1:02:05" */
export function formatClock(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds) || 0);
  const [hours, minutes] = [Math.floor(whole / 3600), Math.floor(whole / 60) % 60];
  const parts = hours > 0 ? [hours, minutes, whole % 60] : [minutes, whole % 60];
  return parts.map((part, index) => (index > 0 ? String(part).padStart(2, '0') : part)).join(':');
}

export function recordingMinutes({ duracion }: Pick<MeetingRecording, 'duracion'>): number {
  return Math.max(1, Math.round(duracion / 60));
}

/** When it was recorded: "8 oct 2026 · 10:50 – 11:14" */
export function recordingTimeLine(
  { id, duracion }: Pick<MeetingRecording, 'id' | 'duracion'>,
  t: TFunction,
  language: string,
): string {
  const options = { day: 'numeric', month: 'short', year: 'numeric' } as const;
  const end = id + duracion * 1000;
  const day = cachedDateTimeFormat(language, options).format(id);
  const line = `${day} · ${formatTimeRange(id, end, language)}`;
  return startOfDay(end) === startOfDay(id) ? line : `${line} (${t('actas.list.nextDay')})`;
}

/** What a code of the service, or of the upload, means to the person. */
export function failureText(code: string, t: TFunction): string {
  // Some are whole sentences, and their marks would lead the catalogue astray.
  if (/[.:]/.test(code)) return code;
  const minutes = Math.round(recordingCapSeconds() / 60);
  const keys = [`actas.serverErrors.${code}`, `actas.list.refusal.${code}`] as ParseKeys[];
  return t(keys, { defaultValue: code, minutes });
}

export interface OfferedLanguage {
  code: string;
  name: string;
}

const LANGUAGE_CODE = /^[a-z]{2,3}(-[A-Za-z0-9]{2,8})?$/;

/** The languages in which meetings can be written down, by name. */
export function serverActasLanguages(
  languages: Record<string, { name?: string }> | null,
): OfferedLanguage[] {
  return Object.entries(languages ?? {})
    .filter(([code]) => LANGUAGE_CODE.test(code))
    .map(([code, entry]) => ({ code, name: String(entry?.name ?? '').trim() || code }))
    .sort((a, b) => a.name.localeCompare(b.name));
}
