import type { Notice } from '../shell/desktopShell';

/** Whoever writes twenty times in a row is heard once. */
const QUIET_MS = 10_000;

/** Of several notices about the same thing only the newest stays. */
export function createNoticeTurns() {
  /** Those that are there, or on their way, in their order, each with the message that it shows. */
  const open = new Map<string, Map<Notice, string | undefined>>();
  const soundedAt = new Map<string, number>();
  return {
    /** Whether there has been no sound about it for a while. From now on there has. */
    maySound(about: string): boolean {
      const now = performance.now();
      for (const [other, time] of soundedAt) if (now - time > QUIET_MS) soundedAt.delete(other);
      if (soundedAt.has(about)) return false;
      soundedAt.set(about, now);
      return true;
    },

    newest(about: string): Notice | undefined {
      return [...(open.get(about)?.keys() ?? [])].at(-1);
    },

    shows(messageId: string, about: string): boolean {
      return [...(open.get(about)?.values() ?? [])].at(-1) === messageId;
    },

    /** The earlier ones go once the desktop has taken this one: some refuse the same words so soon. */
    add(notice: Notice, about: string, messageId?: string): void {
      const notices = open.get(about) ?? new Map();
      open.set(about, notices.set(notice, messageId));
      notice.on('shown', () => {
        for (const earlier of notices.keys()) {
          if (earlier === notice) break;
          earlier.close();
        }
      });
      const forget = () => {
        notices.delete(notice);
        if (notices.size === 0 && open.get(about) === notices) open.delete(about);
      };
      notice.on('close', forget);
      notice.on('failed', forget);
    },

    closeAll(about: string): void {
      for (const notice of [...(open.get(about)?.keys() ?? [])]) notice.close();
    },
  };
}
