import type { RetryPolicy } from './apiResult';

/** The windows of many people must not all come back at the same moment. */
const JITTER = 0.25;

/** Milliseconds to wait before a retry; the first has the number 0. */
export function retryDelay(retry: number, policy: Omit<RetryPolicy, 'maxRetries'>): number {
  const jitter = 1 + JITTER * (2 * Math.random() - 1);
  return Math.min(policy.baseDelay * policy.backoffMultiplier ** retry * jitter, policy.maxDelay);
}
