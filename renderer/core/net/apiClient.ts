/*
 * Sends JSON requests to the service and turns the outcome, also a lost connection, into an
 * `ApiResult`. The short methods lead to `request`, where `prepare` first settles address, token
 * and policy once for all attempts. Then `attempt` runs until `isVerdict` holds, the repeats are
 * used up or the caller's signal aborts; it leaves the exchange itself to `send` and hands a 401
 * of the session to `reportRefusal`. The client keeps no state between requests, and one attempt
 * passes only its status to the next.
 */
import i18next from 'i18next';
import { API_URL } from '../constants';
import { wait } from '../helpers';
import { logger, urlTemplate } from '../log';
import { isTrustedHost } from './addresses';
import { nonEmptyText } from './answerFields';
import {
  type ApiResult,
  hasAnswer,
  isVerdict,
  type RequestOptions,
  type RetryPolicy,
} from './apiResult';
import { getRequestToken, reportRefusal } from './credentials';
import { asRecord, safeJsonParse } from './json';
import { languageHeader } from './requestService';
import { retryDelay } from './retryDelay';
import { summariseErrorBody } from './summariseErrorBody';
import { timedFetch } from './timedFetch';

export const defaultRetryPolicy: RetryPolicy = {
  maxRetries: 3,
  baseDelay: 1000,
  maxDelay: 10_000,
  backoffMultiplier: 2,
};

const NO_RETRIES: RetryPolicy = { maxRetries: 0, baseDelay: 0, maxDelay: 0, backoffMultiplier: 1 };
const MAX_LOGGED_BODY_LENGTH = 120;

/** JSON in and out. A path goes to the service; an address that begins with "http" is taken whole. */
class ApiClient {
  /**
   * The method stands after the spread, so one in the options can't replace it; the same holds for
   * the body in `post`, `put` and `patch`.
   */
  get(url: string, options?: RequestOptions): Promise<ApiResult> {
    return this.request(url, { ...options, method: 'GET' });
  }

  delete(url: string, options?: RequestOptions): Promise<ApiResult> {
    return this.request(url, { ...options, method: 'DELETE' });
  }

  post(url: string, body?: unknown, options?: RequestOptions): Promise<ApiResult> {
    return this.request(url, { ...options, method: 'POST', body });
  }

  put(url: string, body?: unknown, options?: RequestOptions): Promise<ApiResult> {
    return this.request(url, { ...options, method: 'PUT', body });
  }

  patch(url: string, body?: unknown, options?: RequestOptions): Promise<ApiResult> {
    return this.request(url, { ...options, method: 'PATCH', body });
  }

  async request(url: string, options: RequestOptions = {}): Promise<ApiResult> {
    const call = await prepare(url, options);
    const { name, policy } = call;
    const { repeatUntil } = options;
    let retries = 0;
    let result = await attempt(call, 0);
    // `maxRetries` counts the repeats only: 3 make up to 4 attempts.
    while (retries < policy.maxRetries && !isVerdict(result) && !repeatUntil?.aborted) {
      const waitMs = retryDelay(retries, policy);
      const count = `${retries + 1}/${policy.maxRetries}`;
      logger.network.warn(`[Retry ${count}] ${name} - esperando ${Math.round(waitMs)}ms`);
      await wait(waitMs, repeatUntil);
      // The signal may abort during the pause, and without this second look one more request would
      // go out.
      if (repeatUntil?.aborted) break;
      retries += 1;
      result = await attempt(call, result.status);
    }
    if (!hasAnswer(result)) {
      logger.network.error(`[Retry] ${name} - falló después de ${retries + 1} intentos`);
    } else if (result.success && retries > 0) {
      logger.network.log(`[Retry] ${name} - éxito después de ${retries + 1} intentos`);
    } else if (retries > 0) {
      // After a 500, a 409 may come from work that the first attempt has done, so the caller
      // learns that this refusal met a repeated request.
      return { ...result, isRepeated: true };
    }
    return result;
  }
}

export const apiClient = new ApiClient();

/** All that stays the same from one attempt to the next, also the token. */
interface Call {
  /** How logs call it, without ids and values. */
  name: string;
  address: string;
  /**
   * Fixed for all attempts, so that `reportRefusal` compares the token that was really sent with
   * the present one.
   */
  token: string | null;
  method: string;
  headers?: Record<string, string>;
  body: unknown;
  timeoutMs: number;
  keepalive?: boolean;
  /**
   * Missing values come from the default: `{ baseDelay: 1 }` still allows 3 repeats, and `retry:
   * false` allows none.
   */
  policy: RetryPolicy;
  endsSession: boolean;
}

async function prepare(url: string, options: RequestOptions): Promise<Call> {
  const { method = 'GET', requireAuth = true, retry = true, headers, body } = options;
  const address = url.startsWith('http') ? url : API_URL + url;
  const isOwnService = isTrustedHost(address);
  return {
    name: `${method} ${urlTemplate(url)}`,
    address,
    token: requireAuth && isOwnService ? await getRequestToken() : null,
    method,
    headers,
    body,
    timeoutMs: options.timeout ?? 30_000,
    keepalive: options.keepalive,
    policy: retry ? { ...defaultRetryPolicy, ...(retry === true ? {} : retry) } : NO_RETRIES,
    endsSession: isOwnService && options.on401 !== 'resource',
  };
}

/** Without an answer the status stays that of the attempt before, unless it was the time that ran out. */
async function attempt(call: Call, statusBefore: number): Promise<ApiResult> {
  logger.network.debug(call.name);
  try {
    const { status, data } = await send(call);
    if (status >= 200 && status < 300) return { success: true, data, status };
    logger.network.error(`Error ${status} en ${call.name}: ${summariseErrorBody(data)}`);
    if (status === 401 && call.endsSession) reportRefusal(call.token, data);
    return { success: false, data, status, error: errorOf(data) ?? `HTTP ${status}` };
  } catch (failure) {
    const { name, message } = failure as Error;
    const isTimeout = name === 'TimeoutError';
    if (isTimeout) logger.network.warn(`[Timeout] ${call.name} - ${call.timeoutMs}ms`);
    else logger.network.error('Error de red:', message);
    // No `data` here, not even an undefined one: `hasAnswer` asks only whether the field exists.
    return {
      success: false,
      status: isTimeout ? 0 : statusBefore,
      error: message || i18next.t('auth.errors.connection'),
    };
  }
}

async function send(call: Call): Promise<{ status: number; data: unknown }> {
  const { address, method, token, timeoutMs, keepalive } = call;
  const headers = new Headers({ ...languageHeader(), ...call.headers });
  if (!headers.has('Content-Type')) headers.set('Content-Type', 'application/json');
  // Set last, so the token replaces an `Authorization` of the caller; without a token that one
  // stays.
  if (token) headers.set('Authorization', `Bearer ${token}`);
  const body = call.body ? JSON.stringify(call.body) : undefined;
  const response = await timedFetch(address, { method, headers, body, keepalive }, timeoutMs);
  // Read as text, since `response.json()` would throw on the empty body of a 204.
  const text = await response.text();
  const data = safeJsonParse(text);
  // An empty body and the text "null" also give null, and neither is worth a warning.
  if (data === null && text !== '' && text !== 'null') {
    const start = text.slice(0, MAX_LOGGED_BODY_LENGTH);
    logger.network.warn(`Respuesta no-JSON de ${call.name} (${response.status}): ${start}`);
  }
  return { status: response.status, data };
}

/**
 * An empty `message`, or one that is no text, gives way to `error`; with neither, `attempt` writes
 * for example "HTTP 418".
 */
function errorOf(body: unknown): string | undefined {
  const { message, error } = asRecord(body);
  return nonEmptyText(message) ?? nonEmptyText(error);
}
