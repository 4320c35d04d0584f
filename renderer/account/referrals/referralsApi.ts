/*
 * Speaks to the service about referrals: reads the user's code and list, sends invitations and
 * redeems a code. The methods ask apiClient, treat the body as unknown data and build a typed
 * object from its fields. Trouble comes back as undefined, or as a RedeemResult when redeeming, so
 * callers test the value instead of catching. The class keeps no data between calls.
 */
import i18next from 'i18next';
import { logger } from '../../core/log';
import {
  answerFields,
  apiClient,
  asRecord,
  finiteNumber,
  parseLanguageCode,
  readText,
} from '../../core/net';

/** The most addresses that one sending may hold. */
export const MAX_INVITE_EMAILS = 10;

interface Reward {
  /** For each invited person who subscribes. */
  reward_cents?: number;
  reward_currency?: string;
}

export interface ReferralCode extends Reward {
  code: string;
  /** The page that invites in the user's name. */
  link: string;
}

export interface ReferralList extends Reward {
  referrals: Referral[];
  earned_cents?: number;
}

export interface Referral {
  id: string;
  email?: string;
  status?: string;
  rejected_reason?: string;
  /** What this one brought; older rewards were credits and have none. */
  reward_cents?: number;
}

export interface InvitationResult {
  email: string;
  sent: boolean;
}

/**
 * 'no_vale' means that the code itself is refused, either here because it is blank or by the
 * service with a 409. 'fallo' means that the request failed otherwise, so the code may still be
 * good.
 */
export type RedeemResult =
  { tipo: 'canjeado' } | { tipo: 'no_vale'; motivo: string } | { tipo: 'fallo'; motivo: string };

/** Invitations to people without an account. Nothing here rejects: a failure is logged. */
export class ReferralsApi {
  private static readonly instance = new ReferralsApi();

  static getInstance(): ReferralsApi {
    return ReferralsApi.instance;
  }

  async miCodigo(): Promise<ReferralCode | undefined> {
    const answer = await apiClient.get('/referrals/my-code');
    const fields = answerFields(answer.data);
    const code = readText(fields, 'code');
    // A successful answer without a code still counts as failed, since the card would have nothing
    // to show. A missing link is tolerated.
    if (answer.success && code) {
      return { ...readReward(fields), code, link: readText(fields, 'link') ?? '' };
    }
    logger.general.warn('[Referidos] No se pudo leer el código:', answer.error);
    return undefined;
  }

  async misReferidos(): Promise<ReferralList | undefined> {
    const answer = await apiClient.get('/referrals');
    const fields = answerFields(answer.data);
    // Success alone is not enough: the body is unchecked, and map needs an array.
    if (answer.success && Array.isArray(fields.referrals)) {
      return {
        ...readReward(fields),
        referrals: fields.referrals.map(toReferral),
        earned_cents: finiteNumber(fields.earned_cents),
      };
    }
    logger.general.warn('[Referidos] No se pudo leer la lista:', answer.error);
    return undefined;
  }

  /** Nothing when no invitation was sent. The name is what the invited people read. */
  async invitar(addresses: string[], name: string): Promise<InvitationResult[] | undefined> {
    const emails = [...new Set(addresses.map((address) => address.trim()).filter(Boolean))];
    if (emails.length === 0) return [];
    if (emails.length > MAX_INVITE_EMAILS) {
      logger.general.warn(
        `[Referidos] ${emails.length} correos, el máximo es ${MAX_INVITE_EMAILS}`,
      );
      return undefined;
    }
    // The invitation's language follows the interface; Spanish steps in when the code cannot be
    // parsed.
    const lang = parseLanguageCode(i18next.language) ?? 'es';
    // A second try would write to the same people again.
    const answer = await apiClient.post(
      '/referrals/invite',
      { emails, name, lang },
      { retry: false },
    );
    const { invitations } = answerFields(answer.data);
    if (answer.success && Array.isArray(invitations)) return invitations.map(toInvitationResult);
    logger.general.error('[Referidos] No se pudo invitar:', answer.error);
    return undefined;
  }

  async canjear(text: string): Promise<RedeemResult> {
    // 'lucia ' is sent as 'LUCIA'. Text that is blank after trimming is answered on the spot,
    // without a request.
    const code = text.trim().toUpperCase();
    if (!code) return { tipo: 'no_vale', motivo: 'vacio' };
    const answer = await apiClient.post('/referrals/redeem', { code });
    if (answer.success) return { tipo: 'canjeado' };
    logger.general.warn('[Referidos] El canje falló:', answer.error);
    // Only a 409 is read as a verdict on the code, and its body may name the reason under error or
    // reason. A 404, for instance, is reported as a failure with the client's error text.
    if (answer.status !== 409) return { tipo: 'fallo', motivo: answer.error ?? '' };
    return {
      tipo: 'no_vale',
      motivo: readText(answerFields(answer.data), 'error', 'reason') ?? 'desconocido',
    };
  }
}

export const referralsApi = ReferralsApi.getInstance();

function readReward(fields: Record<string, unknown>): Reward {
  return {
    reward_cents: finiteNumber(fields.reward_cents),
    reward_currency: readText(fields, 'reward_currency'),
  };
}

/**
 * map passes the index as place. An entry without an id takes it, '0' for the first, so that the
 * list on the screen still has a key for the row.
 */
function toReferral(referral: unknown, place: number): Referral {
  const fields = asRecord(referral);
  return {
    id: readText(fields, 'id') ?? String(place),
    email: readText(fields, 'email'),
    status: readText(fields, 'status'),
    rejected_reason: readText(fields, 'rejected_reason'),
    reward_cents: finiteNumber(fields.reward_cents),
  };
}

function toInvitationResult(invitation: unknown): InvitationResult {
  const fields = asRecord(invitation);
  // Nothing but a literal true counts as sent, so a missing or odd value puts the address among
  // those that failed.
  return { email: readText(fields, 'email') ?? '', sent: fields.sent === true };
}
