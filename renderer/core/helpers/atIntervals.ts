/** Acts at the first call, and for all that follow within this time once, at its end. */
export function atIntervals(intervalMs: number, act: () => void) {
  let actedAtMs = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const run = () => {
    timer = undefined;
    actedAtMs = performance.now();
    act();
  };
  return {
    call(): void {
      if (timer) return;
      const dueInMs = actedAtMs + intervalMs - performance.now();
      if (dueInMs > 0) timer = setTimeout(run, dueInMs);
      else run();
    },
    /** What still waits is left undone. */
    cancel(): void {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}
