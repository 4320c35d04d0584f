/*
 * Draws the referrals page from one pair of answers, the user's own code and the list of invited
 * people, both read by useReferrals. A spinner shows until the pair is there. After that a missing
 * code merely drops the code card, while a missing list turns the last card into a failure with a
 * retry. A sending calls refresh, which leaves the old content standing; the retry calls reload,
 * which goes back to the spinner.
 */
import { Check, Copy, Gift } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { PLANES_WEB_BASE } from '../../core/constants';
import { copyToClipboard } from '../../core/copyToClipboard';
import { logger } from '../../core/log';
import { SettingsPage } from '../../core/SettingsPage';
import { Badge, Button, Card, EmptyState, FailedState, Spinner } from '../../core/ui';
import { InvitationForm } from './InvitationForm';
import { type ReferralView, referralStatusView } from './referralStatus';
import type { ReferralCode, ReferralList } from './referralsApi';
import { formatRewardAmount, type RewardAmounts, referralsPageUrl, rewardAmounts } from './rewards';
import { useReferrals } from './useReferrals';
import './ReferralsScreen.css';

const COPIED_MARK_MS = 2000;

/** Friends who are invited, and what that brings. */
export function ReferralsScreen() {
  const { t, i18n } = useTranslation();
  const { answers, refresh, reload } = useReferrals();
  // Both are undefined while loading and also after failed reads, so the checks on answers below
  // are what tells the two situations apart.
  const { code, list } = answers ?? {};
  return (
    <SettingsPage title={t('referrals.title')}>
      {!answers && <Spinner className="referrals-spinner" size={24} />}
      {answers && <RewardCard amounts={rewardAmounts(code, list, i18n.language)} />}
      {code && <CodeCard code={code} />}
      {/* Stays while the rest is read again: it may hold what the person has typed. */}
      <div hidden={!answers}>
        <InvitationForm onSent={refresh} />
      </div>
      {answers && <InvitationList list={list} onRetry={reload} />}
    </SettingsPage>
  );
}

function RewardCard({ amounts }: { amounts: RewardAmounts }) {
  const { t, i18n } = useTranslation();
  // Any of the three may be missing: without perPerson a general explanation is shown, without
  // earned a placeholder, and without onTheWay its entry is left out.
  const { perPerson: amount, earned, onTheWay } = amounts;
  const address = referralsPageUrl(i18n.language, PLANES_WEB_BASE);
  return (
    <Card>
      <div className="rewards">
        <p>
          {amount ? t('referrals.howItWorks', { amount }) : t('referrals.explain.body')}{' '}
          <a href={address} target="_blank" rel="noreferrer">
            {t('referrals.explain.learnMore')}
          </a>
        </p>
        <dl>
          <div>
            <dt>{t('referrals.earned')}</dt>
            <dd>{earned ?? t('referrals.noAmount')}</dd>
          </div>
          {onTheWay && (
            <div>
              <dt>{t('referrals.onTheWay')}</dt>
              <dd>{onTheWay}</dd>
            </div>
          )}
        </dl>
      </div>
    </Card>
  );
}

function CodeCard({ code: { code, link } }: { code: ReferralCode }) {
  const { t } = useTranslation();
  // A counter and not a flag: a second copy within two seconds moves it from 1 to 2, which runs
  // the effect again and gives the mark its full time from the latest copy.
  const [copies, setCopies] = useState(0);
  useEffect(() => {
    if (copies === 0) return;
    // The last argument is what the timer hands to setCopies, so the count returns to 0 and the
    // copy icon comes back.
    const timer = setTimeout(setCopies, COPIED_MARK_MS, 0);
    // Runs before the next effect and on unmount. Without it the older timer would take away the
    // newer mark too early.
    return () => clearTimeout(timer);
  }, [copies]);
  const copy = async () => {
    try {
      // The mark appears only when the copying reports success; a false result leaves the icon as
      // it is.
      if (await copyToClipboard(link)) setCopies((count) => count + 1);
    } catch (error) {
      logger.general.warn('[Referidos] No se pudo copiar:', error);
    }
  };
  return (
    <Card heading={t('referrals.yourCode')}>
      <div className="referral-code">
        <p>{code}</p>
        <Button variant="outline" size="sm" onClick={copy}>
          {copies > 0 ? <Check size={16} /> : <Copy size={16} />}
          {t('referrals.copyLink')}
        </Button>
        <p className="referral-link">{link}</p>
      </div>
    </Card>
  );
}

function InvitationList(props: { list: ReferralList | undefined; onRetry: () => void }) {
  const { t } = useTranslation();
  return <Card heading={t('referrals.listTitle')}>{content()}</Card>;

  function content() {
    const { list, onRetry } = props;
    const icon = <Gift size={28} />;
    // By the time this card is mounted the reading is over, so undefined means that it failed. An
    // empty array is a good answer with nobody in it, and offers no retry.
    if (!list) {
      return (
        <FailedState icon={icon} onRetry={onRetry}>
          {t('referrals.loadFailed')}
        </FailedState>
      );
    }
    if (list.referrals.length === 0) {
      return <EmptyState icon={icon}>{t('referrals.empty')}</EmptyState>;
    }
    // The currency comes once for the whole list, so it is handed down to each row.
    return list.referrals.map((referral) => (
      <InvitationRow
        key={referral.id}
        view={referralStatusView(referral)}
        currency={list.reward_currency}
      />
    ));
  }
}

function InvitationRow({ view, currency }: { view: ReferralView; currency: string | undefined }) {
  const { t, i18n } = useTranslation();
  // earnedCents and paidInMinutes are set for rewarded referrals alone, so other rows get no
  // badge. With 500 cents in 'eur' the badge shows the money; where no amount can be formatted, as
  // for an old reward without cents, it shows the legacy text.
  const { correo, texto, tono, earnedCents, paidInMinutes } = view;
  return (
    <div className="referral">
      <div className="referral-words">
        {correo && <p>{correo}</p>}
        <p className={`referral-status referral-${tono}`}>{t(texto)}</p>
      </div>
      {(earnedCents !== undefined || paidInMinutes) && (
        <Badge variant="success">
          {formatRewardAmount(earnedCents, currency, i18n.language) ?? t('referrals.legacyReward')}
        </Badge>
      )}
    </div>
  );
}
