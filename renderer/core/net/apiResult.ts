import { trimmedText } from './answerFields';
import { asRecord } from './json';

/** The answer of every request. Requests never throw. */
export interface ApiResult {
  /** True exactly for a status from 200 to 299. */
  success: boolean;
  /** The body, also that of a refusal; null when it is empty or no JSON, absent without an answer. */
  data?: unknown;
  /** The HTTP status; 0 when no answer came. */
  status: number;
  /** Only of a failure: the service's own words, or why no answer came. */
  error?: string;
  /** Only of a refusal: the request had gone out before, and may have done its work then. */
  isRepeated?: true;
}

/** False when the service could not be reached. */
export function hasAnswer(result: ApiResult): boolean {
  return 'data' in result;
}

/**
 * Whether the service is well and has said yes or no. Otherwise the same request may succeed a little
 * later, and may have been carried out already.
 */
export function isVerdict(result: ApiResult): boolean {
  if (!hasAnswer(result)) return false;
  const { success, error } = asRecord(result.data);
  const isDeliberate = success === false && trimmedText(error) !== undefined;
  return result.status < 500 || result.status >= 600 || isDeliberate;
}

export interface RetryPolicy {
  maxRetries: number;
  /** Milliseconds, like `maxDelay`. */
  baseDelay: number;
  maxDelay: number;
  backoffMultiplier: number;
}

export interface RequestOptions {
  method?: string;
  /** Sent as JSON. */
  body?: unknown;
  headers?: Record<string, string>;
  /** Sends the session's token; true unless told otherwise. Foreign hosts never get it. */
  requireAuth?: boolean;
  /** False for what must not happen twice. */
  retry?: boolean | Partial<RetryPolicy>;
  /** Ends the repeats. What is under way by then still gets its answer. */
  repeatUntil?: AbortSignal;
  /** Milliseconds for each attempt, with its whole answer. */
  timeout?: number;
  /** For a page that goes away: the request still arrives, though nobody reads the answer. */
  keepalive?: boolean;
  /**
   * What a 401 means: the session has ended, and the window signs out; or only this one thing was
   * refused, such as a meeting's password.
   */
  on401?: 'session-expired' | 'resource';
}

/**
 * For leaving a room: goes through although the window closes at once, and never late. Whoever has come
 * back by then would be put out again.
 */
export const GOODBYE: RequestOptions = { keepalive: true, retry: false, timeout: 5000 };
