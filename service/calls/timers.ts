/** A page that loads its window anew comes back within this time. */
export const RETURN_TIME_MS = 1500;

export interface CallTimes {
  /** How long a call rings before it counts as not answered. */
  ringLimitMs: number;
  /** How long a call waits for somebody who is gone, or has not come yet. */
  absenceLimitMs: number;
}

/** What is to happen in calls later on; nothing of it happens once a call's timers are cleared. */
export function createTimers() {
  const timers = new Map<string, Set<NodeJS.Timeout>>();
  return {
    later(callId: string, delayMs: number, work: () => void): void {
      const own = timers.get(callId) ?? new Set();
      timers.set(callId, own);
      const timer = setTimeout(() => {
        own.delete(timer);
        work();
      }, delayMs);
      own.add(timer);
    },

    clear(callId: string): void {
      for (const timer of timers.get(callId) ?? []) clearTimeout(timer);
      timers.delete(callId);
    },
  };
}
