import type { Remover } from './desktopShell';

// biome-ignore lint/suspicious/noExplicitAny: any listener fits, whatever it takes
type Listener = (...args: any[]) => void;

/** The listeners of one source of events, called in the order in which they were added. */
export interface Listeners<Events extends Record<keyof Events, Listener>> {
  on<Name extends keyof Events>(event: Name, listener: Events[Name]): Remover;
  fire<Name extends keyof Events>(event: Name, ...args: Parameters<Events[Name]>): void;
}

export function createListeners<
  Events extends Record<keyof Events, Listener>,
>(): Listeners<Events> {
  const entries = new Set<{ event: keyof Events; listener: Listener }>();
  return {
    on(event, listener) {
      const entry = { event, listener };
      entries.add(entry);
      return () => entries.delete(entry);
    },
    fire(event, ...args) {
      // A copy, so that one added or removed by a listener counts from the next event on.
      for (const entry of [...entries]) {
        if (entry.event === event) entry.listener(...args);
      }
    },
  };
}
