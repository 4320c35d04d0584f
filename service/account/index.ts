export { addAccountDeletionCalls, type Letter } from './accountDeletion';
export { addAccountCalls } from './accounts';
export {
  AUTHORIZATION_PATH,
  addIdentityCalls,
  createIdentityProvider,
  IDENTITY_CLIENT_ID,
  TOKEN_PATH,
} from './identityProvider';
export { hashPassword, isPassword } from './passwords';
export { addReferralCalls } from './referrals';
export { addSessionCalls } from './sessions';
export { createSignIn } from './signIn';
export { createTokens, readToken, signToken, type TokenCheck, type Tokens } from './tokens';
