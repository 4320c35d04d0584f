interface DeferredTimers {
  aplazar(run: () => void, delayMs: number): void;
  cancelarTodo(): void;
}

/** Time-outs that end together. */
export function createDeferredTimers(): DeferredTimers {
  const pending = new Set<ReturnType<typeof setTimeout>>();
  return {
    aplazar(run, delayMs) {
      const timer = setTimeout(() => {
        pending.delete(timer);
        run();
      }, delayMs);
      pending.add(timer);
    },
    cancelarTodo() {
      for (const timer of pending) clearTimeout(timer);
      pending.clear();
    },
  };
}
