import { API_URL } from '../constants';
import { getAuthToken } from '../session/tokenSlot';
import { timedFetch } from './timedFetch';

export interface ServiceRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'DELETE';
  /** A form goes as it is, all else as JSON without its absent fields. */
  body?: unknown;
  /** For the whole answer. */
  timeoutMs?: number;
}

/**
 * One request in the name of the signed-in person, for those who read the answer themselves; with
 * `apiClient` it is repeated when it fails. Whether somebody is signed in is for the service to say.
 */
export function requestService(
  path: string,
  { method = 'GET', body, timeoutMs }: ServiceRequest = {},
): Promise<Response> {
  const isForm = body instanceof FormData;
  const headers = new Headers(serviceHeaders());
  // With the boundary between its fields, which only the engine knows.
  if (isForm) headers.delete('Content-Type');
  return timedFetch(
    API_URL + path,
    { method, headers, body: isForm ? body : JSON.stringify(body) },
    timeoutMs,
  );
}

export function serviceHeaders(): Record<string, string> {
  const token = getAuthToken();
  return { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) };
}
