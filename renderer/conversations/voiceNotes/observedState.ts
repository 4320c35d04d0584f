import { logger } from '../../core/log';

/** A record that changes, and those who follow it. One of them that fails keeps it from nobody else. */
export function createObservedState<State extends object>(initial: State, complaint: string) {
  const listeners = new Set<(state: State) => void>();
  let state = initial;
  return {
    get: (): State => ({ ...state }),

    set(changes: Partial<State>): void {
      state = { ...state, ...changes };
      for (const listener of [...listeners]) {
        try {
          listener({ ...state });
        } catch (error) {
          logger.messaging.error(complaint, error);
        }
      }
    },

    subscribe(listener: (state: State) => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
