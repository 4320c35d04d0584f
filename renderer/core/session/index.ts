export {
  AuthService,
  authService,
  type Credentials,
  type GoogleResult,
  type LoginResult,
  type ProfileChanges,
  type RegisterResult,
  type Registration,
  type Validation,
} from './authService';
export { type AuthState, AuthStore, currentAccountId, sameAccount } from './authStore';
export { continueWithGoogle, type GoogleAttempt } from './continueWithGoogle';
export { getDeviceId, getDeviceName } from './device';
export { GoogleSignIn, type GoogleSignInResult } from './googleSignIn';
export { hydrateSession } from './hydrateSession';
export {
  type ConsentName,
  type Consents,
  isSignUpComplete,
  pendingSignUpSteps,
  type SignUpNeeds,
  type SignUpStep,
} from './signUpSteps';
export {
  getAuthToken,
  getAuthTokenWhenRestored,
  markTokenRestored,
  setSocketGuestToken,
  waitForTokenRestore,
} from './tokenSlot';
export type { UserRecord } from './userRecord';
