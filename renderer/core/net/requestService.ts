import i18next from 'i18next';
import { API_URL } from '../constants';
import { getAuthToken } from '../session/tokenSlot';
import { timedFetch } from './timedFetch';

export interface ServiceRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** A form goes as it is, all else as JSON without its absent fields. */
  body?: unknown;
  /** For the whole answer. */
  timeoutMs?: number;
  /** In place of the session's own. */
  token?: string | null;
  /** For a page that goes away: the request still arrives, though nobody reads the answer. */
  keepalive?: boolean;
}

/**
 * One request in the name of the signed-in person, for those who read the answer themselves; with
 * `apiClient` it is repeated when it fails. Whether somebody is signed in is for the service to say.
 */
export function requestService(
  path: string,
  { method = 'GET', body, timeoutMs, token, keepalive }: ServiceRequest = {},
): Promise<Response> {
  const isForm = body instanceof FormData;
  const headers = new Headers(serviceHeaders(token));
  // With the boundary between its fields, which only the engine knows.
  if (isForm) headers.delete('Content-Type');
  return timedFetch(
    API_URL + path,
    { method, headers, keepalive, body: isForm ? body : JSON.stringify(body) },
    timeoutMs,
  );
}

export function serviceHeaders(token = getAuthToken()): Record<string, string> {
  return {
    ...languageHeader(),
    'Content-Type': 'application/json',
    ...(token && { Authorization: `Bearer ${token}` }),
  };
}

/** For what the service says to the person; the engine would ask for its own language. */
export function languageHeader(): Record<string, string> {
  return i18next.language ? { 'Accept-Language': i18next.language } : {};
}
