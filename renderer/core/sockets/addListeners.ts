interface EventSource<Events> {
  on<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => unknown): void;
  off<Name extends keyof Events>(event: Name, listener: (payload: Events[Name]) => unknown): void;
}

type Listeners<Events> = {
  [Name in keyof Events]?: (payload: Events[Name]) => unknown;
};

/** Adds them in their order, and answers how to take them all away again. */
export function addListeners<Events>(
  source: EventSource<Events>,
  listeners: Listeners<Events>,
): () => void {
  const entries = Object.entries(listeners) as [keyof Events, (payload: unknown) => unknown][];
  for (const [event, listener] of entries) source.on(event, listener);
  return () => {
    for (const [event, listener] of entries) source.off(event, listener);
  };
}
