import { useEffect, useState } from 'react';

const SILENT_AT_FIRST_MS = 1000;

/**
 * Whether a screen reader reads out what comes into the list. That is only for what is written while one is here,
 * not for what stood there before. A synchronisation may bring that late: above the others, or all at once into
 * an empty chat.
 */
export function useReadOut(ids: string[], isComing: boolean): boolean {
  const oldest = ids[0] ?? null;
  /** The oldest message that has been there for a moment; null in an empty chat, and nothing at first. */
  const [settled, setSettled] = useState<string | null>();
  const isReadOut = settled !== undefined && !isOlderNew(settled, ids);
  useEffect(() => {
    if (isComing) return;
    const timer = setTimeout(() => setSettled(oldest), isReadOut ? 0 : SILENT_AT_FIRST_MS);
    return () => clearTimeout(timer);
  }, [isComing, oldest, isReadOut]);
  return isReadOut;
}

/** Whether older messages have come since. Where the settled one is missing, the oldest were only let go. */
function isOlderNew(settled: string | null, ids: string[]): boolean {
  if (settled === null) return ids.length > 1;
  return ids.indexOf(settled) > 0;
}
