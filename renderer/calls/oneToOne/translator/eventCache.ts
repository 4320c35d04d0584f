import { logger } from '../../../core/log';

interface Entry {
  event: string;
  data: unknown;
  /** When it was stored, in milliseconds. */
  timestamp: number;
}

/** Keeps events for those who begin to wait for them a little late. */
export class EventCache {
  private readonly entries = new Map<string, Entry>();
  private readonly sweep: ReturnType<typeof setInterval>;

  constructor(
    private readonly ttlMs = 30_000,
    sweepEveryMs = 10_000,
  ) {
    this.sweep = setInterval(() => this.cleanup(), sweepEveryMs);
  }

  set(key: string, event: string, data: unknown): void {
    this.entries.set(key, { event, data, timestamp: Date.now() });
    logger.translation.debug('Evento cacheado', event);
  }

  get(key: string): Entry | undefined {
    const entry = this.entries.get(key);
    if (!entry || !this.isExpired(entry)) return entry;
    this.entries.delete(key);
    logger.translation.debug('Evento expirado eliminado', entry.event);
    return undefined;
  }

  has(key: string): boolean {
    return this.get(key) !== undefined;
  }

  delete(key: string): void {
    this.entries.delete(key);
  }

  cleanup(): void {
    const expired = [...this.entries].filter(([, entry]) => this.isExpired(entry));
    for (const [key] of expired) this.entries.delete(key);
    if (expired.length > 0) logger.translation.debug('Eventos expirados:', expired.length);
  }

  clear(): void {
    logger.translation.debug('Eventos olvidados:', this.entries.size);
    this.entries.clear();
  }

  destroy(): void {
    clearInterval(this.sweep);
    this.clear();
  }

  private isExpired({ timestamp }: Entry): boolean {
    return Date.now() - timestamp > this.ttlMs;
  }
}
