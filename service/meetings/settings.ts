import type { MeetingSettings } from '../data';
import { isControl } from './rights';

const MAX_TITLE_LENGTH = 300;
const MAX_DESCRIPTION_LENGTH = 10_000;

const FLAGS = [
  'lobby_enabled',
  'guests_allowed',
  'translation_enabled',
  'transcription_enabled',
] as const;
const CONTROLS = [
  'translation_control',
  'guest_language_control',
  'chat_control',
  'files_control',
] as const;

export const DEFAULT_SETTINGS = {
  description: '',
  timezone: 'UTC',
  lobby_enabled: 1,
  guests_allowed: 1,
  translation_enabled: 1,
  transcription_enabled: 0,
  subtitles_enabled: 0,
  translation_control: 'organizer',
  guest_language_control: 'everyone',
  chat_control: 'everyone',
  files_control: 'everyone',
} satisfies Partial<MeetingSettings>;

/** What a request says of a meeting, as far as it can be understood. */
export function readSettings(body: Record<string, unknown>): Partial<MeetingSettings> {
  const settings: Partial<MeetingSettings> = {};
  const { title, description, timezone, starts_at: startsAt, ends_at: endsAt } = body;
  if (typeof title === 'string' && title.trim()) {
    settings.title = title.trim().slice(0, MAX_TITLE_LENGTH);
  }
  if (typeof description === 'string') {
    settings.description = description.slice(0, MAX_DESCRIPTION_LENGTH);
  }
  if (typeof timezone === 'string' && timezone.length < 100) settings.timezone = timezone;
  if (isTime(startsAt)) settings.starts_at = startsAt;
  if (isTime(endsAt)) settings.ends_at = endsAt;
  for (const name of FLAGS) {
    if (typeof body[name] === 'boolean') settings[name] = Number(body[name]);
  }
  // Who plans a meeting has one switch for both.
  if (settings.transcription_enabled !== undefined) {
    settings.subtitles_enabled = settings.transcription_enabled;
  }
  for (const name of CONTROLS) {
    const control = body[name];
    if (isControl(control)) settings[name] = control;
  }
  return settings;
}

/** Calendars know no day before or after the first and last of these. */
function isTime(value: unknown): value is number {
  return Number.isInteger(value) && !Number.isNaN(new Date(value as number).getTime());
}
