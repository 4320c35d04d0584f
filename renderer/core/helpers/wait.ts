/** Over at once when `until` is aborted. */
export function wait(durationMs: number, until?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (until?.aborted) return resolve();
    const end = () => {
      clearTimeout(timer);
      until?.removeEventListener('abort', end);
      resolve();
    };
    const timer = setTimeout(end, durationMs);
    until?.addEventListener('abort', end);
  });
}
