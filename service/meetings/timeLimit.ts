import { createTimers } from '../calls';
import type { Meeting } from '../data';

const WARNING_MS = 5 * 60_000;

interface Needs {
  limitMs: number;
  warn(meetingId: string, leftMs: number): void;
  end(meetingId: string): void;
}

/** How long people may talk in a meeting that isn't translated. */
export function createTimeLimit({ limitMs, warn, end }: Needs) {
  const running = new Set<string>();
  const timers = createTimers();

  function stop(id: string): void {
    running.delete(id);
    timers.clear(id);
  }

  return {
    /** Somebody is there, or the translation was switched on or off. */
    follow({ id, translation_enabled: isTranslated }: Meeting): void {
      if (isTranslated) stop(id);
      if (isTranslated || running.has(id)) return;
      running.add(id);
      const leftMs = Math.min(WARNING_MS, limitMs / 2);
      timers.later(id, limitMs - leftMs, () => warn(id, leftMs));
      timers.later(id, limitMs, () => end(id));
    },

    stop,

    close(): void {
      for (const id of running) stop(id);
    },
  };
}
