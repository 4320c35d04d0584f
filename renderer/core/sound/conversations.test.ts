import { afterEach, beforeEach, expect, it, vi } from 'vitest';

type Holder = () => unknown;

/** As the engine does, it gives the next one a lock when its holder is done, or gone with its page. */
class Locks {
  private readonly waiting = new Map<string, Holder[]>();

  request = (name: string, hold: Holder): void => {
    const line = this.waiting.get(name);
    line?.push(hold);
    if (line) return;
    this.waiting.set(name, [hold]);
    void this.serve(name);
  };

  query = async () => ({ held: [...this.waiting.keys()].map((name) => ({ name })) });

  /** The page of whoever holds it has crashed. */
  free(): void {
    for (const name of this.waiting.keys()) this.next(name);
  }

  private async serve(name: string): Promise<void> {
    const [holder] = this.waiting.get(name) ?? [];
    await holder?.();
    if (holder && this.waiting.get(name)?.[0] === holder) this.next(name);
  }

  private next(name: string): void {
    const line = this.waiting.get(name)?.slice(1) ?? [];
    if (line.length === 0) this.waiting.delete(name);
    else this.waiting.set(name, line);
    void this.serve(name);
  }
}

const locks = new Locks();
const openWindow = () => {
  vi.resetModules();
  return import('./conversations');
};

beforeEach(() => void vi.stubGlobal('navigator', { locks }));
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

it('hears at once when a conversation of another window is over, but waits for a page that has crashed', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  const isHeard = () => other.hasConversation(['call'], { elsewhere: true });
  const end = one.beginConversation('call');
  await vi.waitFor(() => expect(isHeard()).toBe(true));
  end();
  await vi.waitFor(() => expect(isHeard()).toBe(false));

  one.beginConversation('call');
  await vi.waitFor(() => expect(isHeard()).toBe(true));
  vi.useFakeTimers();
  locks.free();
  await vi.advanceTimersByTimeAsync(3000);
  expect(isHeard()).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(isHeard()).toBe(false);
});
