import { useEffect, useMemo, useState } from 'react';
import { entryDisplayText, type TranscriptEntry } from './transcript';

const SPEAKER_CAPTION_MS = 6000;

/** What each person has just said, by identity: it stands on that person's picture. */
export function useSpeakerCaptions(
  entries: readonly TranscriptEntry[],
  enabled: boolean,
): ReadonlyMap<string, string> {
  const [now, setNow] = useState(Date.now);
  const newest = Math.max(...entries.map(({ timestamp }) => timestamp));

  useEffect(() => {
    if (!enabled || !Number.isFinite(newest)) return;
    const remainingMs = newest + SPEAKER_CAPTION_MS - Date.now();
    const timer = setTimeout(() => setNow(Date.now()), Math.max(0, remainingMs));
    return () => clearTimeout(timer);
  }, [newest, enabled]);

  return useMemo(() => {
    const fresh = new Map<string, TranscriptEntry>();
    for (const entry of enabled ? entries : []) {
      const isFresh = now - entry.timestamp < SPEAKER_CAPTION_MS;
      if (!isFresh || !entryDisplayText(entry)) continue;
      const other = fresh.get(entry.sourceUser);
      if (!other || entry.timestamp > other.timestamp) fresh.set(entry.sourceUser, entry);
    }
    return new Map([...fresh].map(([speaker, entry]) => [speaker, entryDisplayText(entry)]));
  }, [entries, now, enabled]);
}
