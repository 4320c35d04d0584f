import { logger } from '../log';

const MAX_AGE_MS = 30_000;
const CLEANUP_EVERY_MS = 10_000;
const DEFAULT_WINDOW_MS = 3_000;

/** The service may tell the same thing of a call several times in a row. */
export class SocketEventFilter {
  private readonly processedEvents = new Map<string, { timestamp: number; count: number }>();

  constructor() {
    setInterval(() => this.cleanup(), CLEANUP_EVERY_MS);
  }

  /** Counted from the first of them: a long burst lets one through every now and then. */
  isDuplicate(key: string, windowMs = DEFAULT_WINDOW_MS): boolean {
    const now = Date.now();
    const accepted = this.processedEvents.get(key);
    if (accepted && now - accepted.timestamp < windowMs) {
      accepted.count += 1;
      logger.socket.debug(`Evento duplicado ignorado: ${key} (count: ${accepted.count})`);
      return true;
    }
    this.processedEvents.set(key, { timestamp: now, count: 1 });
    return false;
  }

  cleanup(): void {
    const oldest = Date.now() - MAX_AGE_MS;
    for (const [key, { timestamp }] of this.processedEvents) {
      if (timestamp < oldest) this.processedEvents.delete(key);
    }
  }
}
