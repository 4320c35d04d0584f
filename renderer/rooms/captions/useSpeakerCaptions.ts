import { useEffect, useMemo, useReducer } from 'react';
import { entryDisplayText, type TranscriptEntry } from './transcript';

const SPEAKER_CAPTION_MS = 6000;

/** What each person has just said, by identity: it stands on that person's picture. */
export function useSpeakerCaptions(
  entries: readonly TranscriptEntry[],
  enabled: boolean,
): ReadonlyMap<string, string> {
  const [looks, lookAgain] = useReducer((count: number) => count + 1, 0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: with each look, time has passed.
  const shown = useMemo(() => {
    const now = Date.now();
    const fresh = new Map<string, TranscriptEntry>();
    for (const entry of enabled ? entries : []) {
      // Either way: the clock of this computer may have been set back.
      const isFresh = Math.abs(now - entry.timestamp) < SPEAKER_CAPTION_MS;
      if (!isFresh || !entryDisplayText(entry)) continue;
      const other = fresh.get(entry.sourceUser);
      if (!other || entry.timestamp > other.timestamp) fresh.set(entry.sourceUser, entry);
    }
    return fresh;
  }, [entries, enabled, looks]);

  // When the next of them goes, whatever the others say meanwhile.
  useEffect(() => {
    if (shown.size === 0) return;
    const oldest = Math.min(...[...shown.values()].map(({ timestamp }) => timestamp));
    const timer = setTimeout(lookAgain, oldest + SPEAKER_CAPTION_MS - Date.now());
    return () => clearTimeout(timer);
  }, [shown]);

  return useMemo(
    () => new Map([...shown].map(([speaker, entry]) => [speaker, entryDisplayText(entry)])),
    [shown],
  );
}
