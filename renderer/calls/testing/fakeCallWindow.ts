import { vi } from 'vitest';
import type { CallWindowRecord } from '../../../bridge';

/** Stands in for the one window of calls, of which a test sees only what it is asked. */
export function fakeCallWindow() {
  const listeners = new Set<() => void>();
  return {
    open: vi.fn(async (_record: CallWindowRecord): Promise<object> => ({ success: true })),
    close: vi.fn(async () => ({ success: true })),
    isCallWindow: async () => false,
    onCallWindowClosed(listener: () => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    /** Also after each test: until then its call goes on. */
    vanish(): void {
      for (const listener of [...listeners]) listener();
    },
  };
}
