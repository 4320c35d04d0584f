import { API_BASE, API_HOST, API_HTTP, AUTH_TOKEN_KEY } from '../../core/constants';
import { logger } from '../../core/log';
import { asRecord, timedFetch } from '../../core/net';
import { pendingSignUpSteps, type SignUpStep } from '../../core/session';
import { storage } from '../../core/storage';

const PROFILE_NEEDS_TIMEOUT_MS = 8000;

/** What the account still has to complete. Who can't be asked lacks nothing: nobody is locked out. */
export async function fetchProfileNeeds(): Promise<SignUpStep[]> {
  const token = storage.getItem(AUTH_TOKEN_KEY);
  if (!token) return [];
  try {
    const answer = await timedFetch(
      `${API_HTTP}${API_HOST}${API_BASE}/users/me`,
      { headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` } },
      PROFILE_NEEDS_TIMEOUT_MS,
    );
    if (!answer.ok) {
      logger.auth.warn(`[Arranque] El perfil contestó ${answer.status}: se entra igual`);
      return [];
    }
    const { user, data, needs } = asRecord(await answer.json());
    return pendingSignUpSteps(asRecord(user).needs ?? asRecord(data).needs ?? needs);
  } catch (error) {
    logger.auth.warn('[Arranque] No se pudo leer el perfil:', error);
    return [];
  }
}
