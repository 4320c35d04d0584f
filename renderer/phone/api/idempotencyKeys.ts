/** The key under which the service does a thing once, however often it is asked. */
export interface IdempotencyKeyRecord {
  /** What it was made for, as JSON. */
  of: string;
  key: string;
}

/** The same payload keeps its key; any other gets a new one. */
export function idempotencyKeyFor(
  previous: IdempotencyKeyRecord | null,
  payload: unknown,
): IdempotencyKeyRecord {
  const of = JSON.stringify(payload);
  return previous?.of === of ? previous : { of, key: crypto.randomUUID() };
}

/** Keeps the key of an order whose answer may be lost, also while its screen is away. */
export class IdempotencyKeyHolder {
  private record: IdempotencyKeyRecord | null = null;
  private pending = false;
  private readonly listeners = new Set<() => void>();

  keyFor(payload: unknown): IdempotencyKeyRecord {
    this.record = idempotencyKeyFor(this.record, payload);
    return this.record;
  }

  markSent(): void {
    this.setPending(true);
  }

  /** The answer to an earlier order says nothing about this one. */
  markAnswered(key: string): void {
    if (this.holds(key)) this.setPending(false);
  }

  isPending(): boolean {
    return this.pending;
  }

  forget(key: string): void {
    if (this.holds(key)) this.reset();
  }

  reset(): void {
    this.record = null;
    this.setPending(false);
  }

  /** Answers what ends the subscription. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }

  private holds(key: string): boolean {
    return this.record?.key === key;
  }

  private setPending(pending: boolean): void {
    this.pending = pending;
    for (const listener of [...this.listeners]) listener();
  }
}
