import { asRecord } from '../net';

/** What the account still lacks, in the service's words. */
export type SignUpNeeds = Record<string, unknown>;

export type SignUpStep = 'verificar_correo' | 'poner_nombre';

export type ConsentName = 'terms' | 'privacy' | 'cookies';

/** What the person agreed to when signing up. */
export interface Consents {
  aceptaCondiciones: boolean;
  aceptaPrivacidad: boolean;
  aceptaMarketing: boolean;
}

const CONSENT_NAMES: readonly unknown[] = ['terms', 'privacy', 'cookies'];

/** In the order in which the person goes through them. */
export function pendingSignUpSteps(needs: unknown): SignUpStep[] {
  const { email_verification, username } = asRecord(needs);
  const steps: SignUpStep[] = [];
  if (email_verification === true) steps.push('verificar_correo');
  if (username === true) steps.push('poner_nombre');
  return steps;
}

export function isSignUpComplete(needs: unknown): boolean {
  return pendingSignUpSteps(needs).length === 0;
}

/** The consents that an answer of the service asks for. */
export function missingConsents(body: unknown): ConsentName[] {
  const { missing, missing_consents } = asRecord(body);
  const names = missing ?? missing_consents;
  return Array.isArray(names) ? names.filter((name) => CONSENT_NAMES.includes(name)) : [];
}

export function isConsentRequired(body: unknown): boolean {
  return asRecord(body).error === 'CONSENT_REQUIRED';
}
