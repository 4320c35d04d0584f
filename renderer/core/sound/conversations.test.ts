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
const openWindow = async () => {
  vi.resetModules();
  return (await import('./microphoneArbiter')).MicrophoneArbiter;
};

beforeEach(() => {
  vi.spyOn(console, 'log').mockReturnValue();
  vi.stubGlobal('navigator', { locks });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

it('lets a recording go on after the call of another window, but not while that comes back after a crash', async () => {
  const [main, callWindow] = [await openWindow(), await openWindow()];
  let isPaused = false;
  main.cogido('acta');
  main.laGrabacionEnMarcha({
    estaPausada: () => isPaused,
    pausar: () => {
      isPaused = true;
    },
    reanudar: () => {
      isPaused = false;
    },
  });
  const end = callWindow.begin('call');
  await vi.waitFor(() => expect(isPaused).toBe(true));
  end();
  await vi.waitFor(() => expect(isPaused).toBe(false));

  callWindow.begin('call');
  await vi.waitFor(() => expect(isPaused).toBe(true));
  vi.useFakeTimers();
  locks.free();
  await vi.advanceTimersByTimeAsync(3000);
  // Nothing else waits for it.
  expect([isPaused, main.canBegin('call')]).toEqual([true, true]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(isPaused).toBe(false);
});

it('is over for other windows as soon as its page goes, also right after its end', async () => {
  const [main, callWindow] = [await openWindow(), await openWindow()];
  const end = callWindow.begin('call');
  await vi.waitFor(() => expect(main.hasElsewhere('call')).toBe(true));
  // What the page had still to do goes with it.
  vi.useFakeTimers();
  end();
  vi.useRealTimers();
  expect(main.hasElsewhere('call')).toBe(true);
  window.dispatchEvent(new Event('pagehide'));
  await vi.waitFor(() => expect(main.hasElsewhere('call')).toBe(false));
});
