import i18next from 'i18next';
import { desktopApi, hasDesktop } from '../desktop';
import { logger } from '../log';
import { AuthStore } from './authStore';
import { GoogleSignIn, type GoogleSignInResult } from './googleSignIn';
import { sessionSignal } from './sessionSignal';
import type { ConsentName, Consents } from './signUpSteps';

export interface GoogleAttempt {
  /** Gives it up: its screen has gone, or the person began anew. */
  signal: AbortSignal;
  consentimientos?: Consents;
  /** `creada`: the first-run profile comes next. */
  alEntrar(creada: boolean): void;
  /** There is no account yet, and the service wants these consents for one. */
  alFaltarCasillas?(names: ConsentName[]): void;
  onError(text: string): void;
}

/** One press of the Google button, from the browser to the session. Ends quietly when given up. */
export async function continueWithGoogle(attempt: GoogleAttempt): Promise<void> {
  const { signal } = attempt;
  const fail = (line: string, reason: unknown) => {
    if (signal.aborted) return;
    logger.auth.error(line, reason);
    attempt.onError(i18next.t('google.failed'));
  };
  try {
    const identity = await identify(AbortSignal.any([signal, sessionSignal()]));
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

/** The browser may come back while, or after, somebody signs in here by another way. */
async function identify(signal: AbortSignal): Promise<GoogleSignInResult> {
  signal.addEventListener('abort', closeLoopback);
  try {
    const identity = await GoogleSignIn({
      titulo: i18next.t('google.backTitle'),
      cuerpo: i18next.t('google.backBody'),
    });
    if (!signal.aborted) return identity;
  } catch (error) {
    if (!signal.aborted) throw error;
  } finally {
    signal.removeEventListener('abort', closeLoopback);
  }
  return { tipo: 'cancelado' };
}

function closeLoopback(): void {
  if (hasDesktop()) desktopApi.google.cancelar().catch(() => {});
}
