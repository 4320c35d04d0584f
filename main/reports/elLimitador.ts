const WINDOW_MS = 60_000;
const REPORTS_PER_KEY = 1;
const REPORTS_IN_ALL = 30;
const COUNTED_KEYS = 200;

export interface Limiter {
  /** Whether a report with this grouping key may leave now. */
  permite(key: string): boolean;
  /** How many were dropped since the last one that left. Asking forgets the count. */
  repeticionesDescartadas(key: string): number;
}

/** Keeps a failure that repeats without end from flooding the collector. */
export function elLimitador(nowMs: () => number): Limiter {
  let windowStartMs = 0;
  let passedInAll = 0;
  const passedByKey = new Map<string, number>();
  const droppedByKey = new Map<string, number>();

  return {
    permite(key) {
      const elapsedMs = nowMs() - windowStartMs;
      // A clock that was set back must not hold the window open until it has caught up.
      if (elapsedMs >= WINDOW_MS || elapsedMs < 0) {
        windowStartMs += elapsedMs;
        passedInAll = 0;
        passedByKey.clear();
      }
      const passed = passedByKey.get(key) ?? 0;
      if (passed >= REPORTS_PER_KEY || passedInAll >= REPORTS_IN_ALL) {
        if (!droppedByKey.has(key) && droppedByKey.size >= COUNTED_KEYS) forgetRarest(droppedByKey);
        droppedByKey.set(key, (droppedByKey.get(key) ?? 0) + 1);
        return false;
      }
      passedByKey.set(key, passed + 1);
      passedInAll += 1;
      return true;
    },
    repeticionesDescartadas(key) {
      const dropped = droppedByKey.get(key) ?? 0;
      droppedByKey.delete(key);
      return dropped;
    },
  };
}

/** Among equals the one that was entered first goes. */
function forgetRarest(counts: Map<string, number>): void {
  const lowest = Math.min(...counts.values());
  for (const [key, count] of counts) {
    if (count !== lowest) continue;
    counts.delete(key);
    return;
  }
}
