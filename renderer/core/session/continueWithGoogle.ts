import i18next from 'i18next';
import { logger } from '../log';
import { AuthStore } from './authStore';
import { GoogleSignIn } from './googleSignIn';
import type { ConsentName, Consents } from './signUpSteps';

export interface GoogleAttempt {
  consentimientos?: Consents;
  /** `creada`: the first-run profile comes next. */
  alEntrar(creada: boolean): void;
  /** There is no account yet, and the service wants these consents for one. */
  alFaltarCasillas?(names: ConsentName[]): void;
  onError(text: string): void;
}

/** One press of the Google button, from the browser to the session. Ends quietly when given up. */
export async function continueWithGoogle(attempt: GoogleAttempt): Promise<void> {
  const fail = (line: string, reason: unknown) => {
    logger.auth.error(line, reason);
    attempt.onError(i18next.t('google.failed'));
  };
  try {
    const identity = await GoogleSignIn({
      titulo: i18next.t('google.backTitle'),
      cuerpo: i18next.t('google.backBody'),
    });
    if (identity.tipo === 'cancelado') return;
    if (identity.tipo === 'fallo') return fail('[Google] No se pudo entrar:', identity.motivo);

    const { idToken } = identity;
    const entry = await AuthStore.getState().entrarConGoogle(idToken, attempt.consentimientos);
    if (entry.ok) return attempt.alEntrar(entry.creada);
    if (entry.error === 'CONSENT_REQUIRED' && attempt.alFaltarCasillas) {
      return attempt.alFaltarCasillas(entry.casillasQueFaltan ?? ['terms', 'privacy']);
    }
    fail('[Google] El backend no aceptó el token:', entry.error);
  } catch (error) {
    fail('[Google] Se rompió el intento de entrar:', error);
  }
}
