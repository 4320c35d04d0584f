import { API_HOST, API_HTTP } from '../constants';
import { timedFetch } from './timedFetch';

/** As many as the engine keeps to one server, for requests with cookies and for those without. */
const KEPT_CONNECTIONS = 6;
const COOKIES = ['include', 'omit'] as const;
const PATIENCE_MS = 1000;

/**
 * The engine keeps connections for the next requests, and doesn't notice when only the way has changed: the
 * next ones would wait for an answer in vain. So each has to bring one now, or is closed.
 */
export function closeDeadConnections(): void {
  const address = `${API_HTTP}${API_HOST}`;
  for (const credentials of COOKIES) {
    for (let count = 0; count < KEPT_CONNECTIONS; count += 1) {
      const options = { method: 'HEAD', mode: 'no-cors', credentials } as const;
      timedFetch(address, options, PATIENCE_MS).catch(() => {});
    }
  }
}
