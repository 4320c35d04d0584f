import { API_URL } from '../core/constants';
import type { Logger } from '../core/log';
import { timedFetch } from '../core/net';
import { getAuthToken } from '../core/session';

export interface ServiceRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** Sent as JSON, without its absent fields. */
  body?: unknown;
}

/** A request in the name of the signed-in person. Whether one is signed in is for the service to say. */
export function requestService(
  path: string,
  { method = 'GET', body }: ServiceRequest = {},
): Promise<Response> {
  return timedFetch(API_URL + path, { method, headers: jsonHeaders(), body: JSON.stringify(body) });
}

export function jsonHeaders(): Record<string, string> {
  return { 'Content-Type': 'application/json', ...bearerHeader() };
}

export function bearerHeader() {
  const token = getAuthToken();
  return { Authorization: token ? `Bearer ${token}` : '' };
}

export function groupPath(groupId: string): string {
  return `/groups/${encodeURIComponent(groupId)}`;
}

/** Logs a failure on its way to the caller. */
export async function logFailure<Value>(
  log: Logger,
  line: string,
  work: () => Promise<Value>,
): Promise<Value> {
  try {
    return await work();
  } catch (error) {
    log.error(line, error);
    throw error;
  }
}
