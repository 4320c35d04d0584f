/** Rejects with a `TimeoutError` when the work takes longer. The work itself goes on. */
export async function withinTime<Value>(work: Promise<Value>, timeMs: number): Promise<Value> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeUp = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new DOMException('It took too long', 'TimeoutError')), timeMs);
  });
  try {
    return await Promise.race([work, timeUp]);
  } finally {
    clearTimeout(timer);
  }
}
