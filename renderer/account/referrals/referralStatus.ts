/*
 * Turns a referral as the service reports it into what a row shows: a translation key, a tone and
 * the reward. Two maps hold the known statuses and refusal reasons, and referralStatusView has a
 * fallback for values outside them, so an unfamiliar one still gets a text. The status constants
 * also serve the reward sums.
 */
import type { ParseKeys } from 'i18next';
import type { Referral } from './referralsApi';

export const ReferralStatus = {
  INVITADO: 'invited',
  REGISTRADO: 'registered',
  CUMPLIDO: 'qualified',
  PAGADO: 'rewarded',
  CADUCADO: 'expired',
  RECHAZADO: 'rejected',
} as const;

export const ReferralRejection = {
  SU_PROPIO_CODIGO: 'self_referral',
  YA_LA_INVITARON: 'already_referred',
  MISMA_TARJETA: 'same_card',
} as const;

/** How an invitation stands: waiting, moving on, done, over, or refused. */
export type ReferralTone = 'espera' | 'avanza' | 'logrado' | 'apagado' | 'bloqueado';

export interface ReferralView {
  texto: ParseKeys;
  tono: ReferralTone;
  earnedCents?: number;
  /** The reward was credits for calls, as it used to be. */
  paidInMinutes: boolean;
  correo?: string;
}

/**
 * The key is free text from the service, so a Map is used: it knows no inherited names. Allowing
 * undefined as a key lets a referral without a status be looked up directly.
 */
const STATUSES = new Map<string | undefined, Pick<ReferralView, 'texto' | 'tono'>>([
  [ReferralStatus.INVITADO, { texto: 'referrals.status.invited', tono: 'espera' }],
  [ReferralStatus.REGISTRADO, { texto: 'referrals.status.registered', tono: 'avanza' }],
  [ReferralStatus.CUMPLIDO, { texto: 'referrals.status.qualified', tono: 'avanza' }],
  [ReferralStatus.PAGADO, { texto: 'referrals.status.rewarded', tono: 'logrado' }],
  [ReferralStatus.CADUCADO, { texto: 'referrals.status.expired', tono: 'apagado' }],
  [ReferralStatus.RECHAZADO, { texto: 'referrals.status.rejected', tono: 'bloqueado' }],
]);

const REJECTIONS = new Map<string | undefined, ParseKeys>([
  [ReferralRejection.SU_PROPIO_CODIGO, 'referrals.rejected.selfReferral'],
  [ReferralRejection.YA_LA_INVITARON, 'referrals.rejected.alreadyReferred'],
  [ReferralRejection.MISMA_TARJETA, 'referrals.rejected.sameCard'],
]);

export function referralStatusView(referral: Referral): ReferralView {
  const { status, rejected_reason: reason, reward_cents: cents, email: correo } = referral;
  const known = STATUSES.get(status) ?? { texto: 'referrals.status.unknown', tono: 'espera' };
  const isRewarded = status === ReferralStatus.PAGADO;
  // The reason counts for a rejected referral alone: 'same_card' gives the sameCard text. For an
  // unlisted or missing reason this is undefined and the general text of the status is kept. The
  // tone is the same either way.
  const rejection = status === ReferralStatus.RECHAZADO ? REJECTIONS.get(reason) : undefined;
  return {
    texto: rejection ?? known.texto,
    tono: known.tono,
    earnedCents: isRewarded ? cents : undefined,
    paidInMinutes: isRewarded && cents === undefined,
    correo,
  };
}
