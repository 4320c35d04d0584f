/*
 * Gives each person an invitation code and records whom they invited, either by address or when
 * somebody redeems the code. Nothing here stores a status: `statusOf` works it out from the
 * referral each time the list is read.
 */
import type { Referral, Referrals, User } from '../data';
import { ok, type Router, refuse, textOf } from '../http';

const REWARD = { reward_cents: 500, reward_currency: 'eur' };
const INVITATION_PAGE = 'https://www.tavio.example/i/';
const MAX_EMAILS = 10;

/** Invitations to other people. Nobody pays here, so none ever earns its reward. */
export function addReferralCalls(router: Router, referrals: Referrals): void {
  router.signedIn('GET', '/api/referrals/my-code', ({ user }) => {
    const code = referrals.codeOf(user.id);
    return ok({ code, link: INVITATION_PAGE + code, ...REWARD });
  });

  router.signedIn('GET', '/api/referrals', ({ user }) =>
    ok({
      referrals: referrals.of(user.id).map((referral) => ({
        id: referral.id,
        email: referral.email,
        ...statusOf(referral, user),
      })),
      ...REWARD,
      earned_cents: 0,
    }),
  );

  router.signedIn('POST', '/api/referrals/invite', async ({ user, readJson }) => {
    const { emails } = await readJson();
    // Ten addresses pass; eleven refuse the whole list and record none.
    if (!Array.isArray(emails) || emails.length > MAX_EMAILS) return refuse(400, 'BAD_EMAILS');
    // A malformed address does not stop the others. The answer has one entry for each input, in
    // the same order.
    const invitations = emails.map(textOf).map((email) => {
      const sent = /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email);
      if (sent) referrals.add(user.id, email);
      return { email, sent };
    });
    return ok({ invitations });
  });

  router.signedIn('POST', '/api/referrals/redeem', async ({ user, readJson }) => {
    const ownerId = referrals.ownerOf(textOf((await readJson()).code));
    if (!ownerId) return refuse(409, 'unknown_code');
    if (ownerId === user.id) return refuse(409, 'self_referral');
    if (!user.email || referrals.isReferred(user.email)) return refuse(409, 'already_referred');
    // Recorded for the code's owner, with the redeemer's own address as the invited one.
    referrals.add(ownerId, user.email);
    return ok();
  });
}

/**
 * The order matters: a referral that leads to its owner's own account is reported as
 * `self_referral` even if `earlier_id` is also set.
 */
function statusOf({ account_id, earlier_id }: Referral, owner: User) {
  if (account_id === owner.id) return { status: 'rejected', rejected_reason: 'self_referral' };
  if (earlier_id) return { status: 'rejected', rejected_reason: 'already_referred' };
  return { status: account_id ? 'registered' : 'invited' };
}
