import { logger } from '../../core/log';
import { asRecord, requestService } from '../../core/net';
import { getAuthToken, pendingSignUpSteps, type SignUpStep } from '../../core/session';

const PROFILE_NEEDS_TIMEOUT_MS = 8000;

/** What the account still has to complete. Who can't be asked lacks nothing: nobody is locked out. */
export async function fetchProfileNeeds(): Promise<SignUpStep[]> {
  if (!getAuthToken()) return [];
  try {
    const answer = await requestService('/users/me', { timeoutMs: PROFILE_NEEDS_TIMEOUT_MS });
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
