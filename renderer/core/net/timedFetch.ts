const DEFAULT_TIMEOUT_MS = 30_000;

/**
 * One plain request that is given up when no answer has begun in time. Rejects then, and when the
 * network fails; any answer, also a refusal, is an answer. Its body may take as long as it needs.
 */
export async function timedFetch(
  address: string,
  options: Omit<RequestInit, 'signal'> = {},
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Promise<Response> {
  const controller = new AbortController();
  const timer = setTimeout(() => {
    controller.abort(new DOMException('The request timed out', 'TimeoutError'));
  }, timeoutMs);
  try {
    return await fetch(address, { ...options, signal: controller.signal });
  } finally {
    clearTimeout(timer);
  }
}
