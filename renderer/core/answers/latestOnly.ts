type LatestAnswer<Value> = { current: true; value: Value } | { current: false };

/** Of requests that overlap only the newest one's answer counts. */
export function latestOnly() {
  let newest = 0;
  return {
    async run<Value>(task: () => Promise<Value>): Promise<LatestAnswer<Value>> {
      newest += 1;
      const ticket = newest;
      const value = await task();
      return ticket === newest ? { current: true, value } : { current: false };
    },
    /** No answer that is still to come counts. */
    cancel(): void {
      newest += 1;
    },
  };
}
