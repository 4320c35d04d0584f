import { useEffect, useMemo, useState } from 'react';
import { entryDisplayText, type TranscriptEntry } from './transcript';

const SPEAKER_CAPTION_MS = 6000;

/** What each person has just said, by identity: it stands on that person's picture. */
export function useSpeakerCaptions(
  entries: readonly TranscriptEntry[],
  enabled: boolean,
): ReadonlyMap<string, string> {
  const [now, setNow] = useState(Date.now);

  const shown = useMemo(() => {
    const fresh = new Map<string, TranscriptEntry>();
    for (const entry of enabled ? entries : []) {
      const isFresh = now - entry.timestamp < SPEAKER_CAPTION_MS;
      if (!isFresh || !entryDisplayText(entry)) continue;
      const other = fresh.get(entry.sourceUser);
      if (!other || entry.timestamp > other.timestamp) fresh.set(entry.sourceUser, entry);
    }
    return fresh;
  }, [entries, now, enabled]);

  /** When the next of them goes, whatever the others say meanwhile. */
  const goesAt =
    Math.min(...[...shown.values()].map(({ timestamp }) => timestamp)) + SPEAKER_CAPTION_MS;
  useEffect(() => {
    if (!Number.isFinite(goesAt)) return;
    const timer = setTimeout(
      // A timer can be early by a fraction.
      () => setNow(Math.max(Date.now(), goesAt)),
      Math.max(0, goesAt - Date.now()),
    );
    return () => clearTimeout(timer);
  }, [goesAt]);

  return useMemo(
    () => new Map([...shown].map(([speaker, entry]) => [speaker, entryDisplayText(entry)])),
    [shown],
  );
}
