import { logger } from '../log';
import { isUsableToken } from '../net';
import { getAuthToken, waitForTokenRestore } from '../session/tokenSlot';

/** The session token for a new connection; null when there is none that the service would take. */
export async function getValidToken(): Promise<string | null> {
  if (!getAuthToken()) await waitForTokenRestore();
  const token = getAuthToken()?.replace(/^bearer\s+/i, '');
  if (!token) {
    logger.socket.warn('No hay token en storage');
    return null;
  }
  if (!isUsableToken(token)) {
    logger.socket.warn(
      'El testigo no sirve: sin estructura de JWT, emitido en el futuro o caducado',
    );
    return null;
  }
  return token;
}
