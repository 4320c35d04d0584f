/*
 * Sends invitations through referralsApi and puts the outcome into words and a tone: danger when
 * the sending failed as a whole, warning when single addresses did.
 */
import i18next from 'i18next';
import { MAX_INVITE_EMAILS, referralsApi } from './referralsApi';

export interface SendingReport {
  /** What the person reads about it. */
  text: string;
  tone: 'success' | 'warning' | 'danger';
  isAnySent: boolean;
}

export async function sendReferralInvites(emails: string[], name: string): Promise<SendingReport> {
  const failure = (text: string) => ({ text, tone: 'danger', isAnySent: false }) as const;
  if (emails.length > MAX_INVITE_EMAILS) {
    return failure(i18next.t('referrals.tooMany', { max: MAX_INVITE_EMAILS }));
  }
  const results = await referralsApi.invitar(emails, name.trim());
  if (!results) return failure(i18next.t('referrals.sendFailed'));
  const failed = results.filter(({ sent }) => !sent).map(({ email }) => email);
  // Three results with one unsent give 2. If all are unsent the tone is still warning, but
  // isAnySent is false, which keeps the typed addresses in the form.
  const count = results.length - failed.length;
  if (failed.length === 0) {
    return { text: i18next.t('referrals.sentAll', { count }), tone: 'success', isAnySent: true };
  }
  return {
    text: i18next.t('referrals.sentSome', { count, failed: failed.join(', ') }),
    tone: 'warning',
    isAnySent: count > 0,
  };
}
