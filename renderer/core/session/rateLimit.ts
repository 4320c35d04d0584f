import { asRecord } from '../net';

const DEFAULT_WAIT_SECONDS = 60;

export function isTooManyRequests(status: number): boolean {
  return status === 429;
}

/** How long the service wants to be left alone. */
export function retryAfterSeconds(body: unknown): number {
  const { retry_after } = asRecord(body);
  const seconds =
    typeof retry_after === 'number' ? retry_after : Number.parseInt(String(retry_after), 10);
  return Number.isFinite(seconds) && seconds > 0 ? Math.ceil(seconds) : DEFAULT_WAIT_SECONDS;
}
