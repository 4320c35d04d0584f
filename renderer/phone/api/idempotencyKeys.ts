import { currentAccountId } from '../../core/session';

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

/** Keeps the keys of orders whose answers may be lost, also while their screen is away. */
export class IdempotencyKeyHolder {
  /** The newest is the last one. The others may have come about, too. */
  private records: IdempotencyKeyRecord[] = [];
  private pending = false;
  private readonly listeners = new Set<() => void>();

  keyFor(payload: unknown): IdempotencyKeyRecord {
    const record = idempotencyKeyFor(this.find(payload), payload);
    this.records = [...this.otherThan(record.key), record];
    return record;
  }

  /** Whether this was ordered before, and nobody knows yet what has become of it. */
  holds(payload: unknown): boolean {
    return this.find(payload) !== null;
  }

  otherThan(key: string): IdempotencyKeyRecord[] {
    return this.records.filter((record) => record.key !== key);
  }

  markSent(): void {
    this.setPending(true);
  }

  /** The answer to an earlier order says nothing about this one. */
  markAnswered(key: string): void {
    if (this.isNewest(key)) this.setPending(false);
  }

  isPending(): boolean {
    return this.pending;
  }

  forget(key: string): void {
    const isNewest = this.isNewest(key);
    this.records = this.otherThan(key);
    if (isNewest) this.setPending(false);
  }

  reset(): void {
    this.records = [];
    this.setPending(false);
  }

  /** Answers what ends the subscription. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  }

  private find(payload: unknown): IdempotencyKeyRecord | null {
    const of = JSON.stringify(payload);
    return this.records.find((record) => record.of === of) ?? null;
  }

  private isNewest(key: string): boolean {
    return this.records.at(-1)?.key === key;
  }

  private setPending(pending: boolean): void {
    this.pending = pending;
    for (const listener of [...this.listeners]) listener();
  }
}

/** Outlives every screen. Each account has its own: nobody waits for what somebody else has ordered. */
export function keysOfAccounts(): () => IdempotencyKeyHolder {
  const holders = new Map<string, IdempotencyKeyHolder>();
  return () => {
    const account = currentAccountId() ?? '';
    const holder = holders.get(account) ?? new IdempotencyKeyHolder();
    holders.set(account, holder);
    return holder;
  };
}
