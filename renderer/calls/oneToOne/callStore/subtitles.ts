import type { CallSubtitle } from './callState';

export const SUBTITLE_SHOWN_MS = 5000;

/** Nothing for a text that could not be shown. */
export function toSubtitle(event: Record<string, unknown>): CallSubtitle | null {
  const { text, language, source_language, source_user, timestamp } = event;
  if (typeof text !== 'string' || text.trim() === '') return null;
  return {
    text,
    language: String(language ?? ''),
    sourceLanguage: String(source_language ?? ''),
    sourceUser: String(source_user ?? ''),
    timestamp: Number(timestamp) || Date.now(),
  };
}
