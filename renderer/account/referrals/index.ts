export { ReferralsScreen } from './ReferralsScreen';
export { type RedeemResult, type Referral, ReferralsApi, referralsApi } from './referralsApi';
