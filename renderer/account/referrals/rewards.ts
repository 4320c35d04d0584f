/*
 * Works out the reward figures and formats them as money in the user's language. rewardAmounts
 * draws on the code and the list, either of which may be missing, and passes its sums through
 * formatRewardAmount. Formatters are kept for reuse, one for each pair of language and currency.
 */
import { siteHomeUrl } from '../../core/configuration';
import { formatLocale } from '../../core/helpers';
import { ReferralStatus } from './referralStatus';
import type { ReferralCode, ReferralList } from './referralsApi';

const formatters = new Map<string, Intl.NumberFormat>();

/** Nothing where there is no amount to speak of. */
export function formatRewardAmount(
  cents: number | undefined,
  currency: string | undefined,
  language: string,
): string | undefined {
  // Zero counts as no amount, so callers can show a placeholder or leave the entry out.
  if (!cents || !Number.isFinite(cents) || cents < 0 || !currency) return undefined;
  const amount = cents / 100;
  const code = currency.toUpperCase();
  try {
    return formatterFor(language, code).format(amount);
  } catch {
    // Intl.NumberFormat throws for a currency code that is not three letters long; 1234 with
    // 'credits' then reads 12.34 CREDITS.
    return `${amount.toFixed(2)} ${code}`;
  }
}

export interface RewardAmounts {
  /** For each person who subscribes. */
  perPerson?: string;
  earned?: string;
  /** Won, but not paid yet. */
  onTheWay?: string;
}

export function rewardAmounts(
  code: ReferralCode | undefined,
  list: ReferralList | undefined,
  language: string,
): RewardAmounts {
  // The code's answer goes first and the list fills in, separately for amount and currency.
  const cents = code?.reward_cents ?? list?.reward_cents;
  const currency = code?.reward_currency ?? list?.reward_currency;
  const format = (amount: number | undefined) => formatRewardAmount(amount, currency, language);
  // Rewarded referrals are left out because they are already paid.
  const won = list?.referrals.filter(({ status }) => status === ReferralStatus.CUMPLIDO) ?? [];
  return {
    perPerson: format(cents),
    earned: format(list?.earned_cents),
    onTheWay: format(won.length * (cents ?? 0)),
  };
}

/** Where the conditions stand. */
export function referralsPageUrl(language: string, base: string): string {
  return `${siteHomeUrl(language, base)}/referrals`;
}

function formatterFor(language: string, currency: string): Intl.NumberFormat {
  const key = `${language} ${currency}`;
  const known = formatters.get(key);
  if (known) return known;
  const formatter = new Intl.NumberFormat(formatLocale(language), { style: 'currency', currency });
  formatters.set(key, formatter);
  return formatter;
}
