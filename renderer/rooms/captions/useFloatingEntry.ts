import { useFleetingValue } from '../session/changingValues';
import type { TranscriptEntry } from './transcript';

const SHOWN_MS = 6000;
/** Older words are no news, also when the panel that showed them has just closed. */
const FRESH_MS = 15_000;

/** What was said last, for a moment, while nothing else shows it. */
export function useFloatingEntry(
  latest: TranscriptEntry | undefined,
  isAllowed: boolean,
): TranscriptEntry | null {
  const isFresh = latest && Date.now() - latest.timestamp < FRESH_MS;
  return useFleetingValue(isAllowed && isFresh ? latest : null, SHOWN_MS);
}
