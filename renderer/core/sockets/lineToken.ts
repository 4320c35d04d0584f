import { logger } from '../log';
import { apiClient, asRecord, isUsableToken, reportRefusal } from '../net';
import { getAuthToken, getSocketGuestToken, waitForTokenRestore } from '../session/tokenSlot';

const ANSWER_TIMEOUT_MS = 8000;

/** The service took it although it looks expired here: this computer's clock may be wrong. */
let acceptedToken: string | null = null;

/** The session's token, else that of a guest. One that looks expired opens nothing by itself. */
export function getSocketToken(): string | null {
  const token = getSessionToken();
  if (token) return token === acceptedToken || isUsableToken(token) ? token : null;
  return getSocketGuestToken();
}

/** For a new connection: shows the service what looks expired here. */
export async function getCheckedToken(): Promise<string | null> {
  if (!getAuthToken() && !getSocketGuestToken()) await waitForTokenRestore();
  const token = getSessionToken();
  if (!token || getSocketToken()) return getSocketToken();
  logger.socket.warn('El testigo parece caducado, o emitido en el futuro: se pregunta al servidor');
  if (await isSessionAccepted()) acceptedToken = token;
  return getSocketToken();
}

/**
 * For a line that was refused: the service may only have been unable to check who asks. A session that
 * it refuses here, too, ends in the whole window. Undefined when nobody knows.
 */
export async function isSessionAccepted(): Promise<boolean | undefined> {
  const token = getAuthToken();
  const { success, status, data } = await apiClient.post(
    '/auth/validate-token',
    {},
    { timeout: ANSWER_TIMEOUT_MS, retry: false, on401: 'resource' },
  );
  if (success && asRecord(asRecord(data).user).id) return true;
  if (status !== 401 && status !== 403) return undefined;
  reportRefusal(token, data);
  return false;
}

function getSessionToken(): string | undefined {
  return getAuthToken()?.replace(/^bearer\s+/i, '');
}
