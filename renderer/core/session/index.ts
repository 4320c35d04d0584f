export { authService } from './authService';
export { AuthStore, currentAccountId, sameAccount } from './authStore';
export { continueWithGoogle, type GoogleAttempt } from './continueWithGoogle';
export { deletionWish } from './deletionWish';
export { getDeviceId, getDeviceName } from './device';
export { GoogleSignIn, type GoogleSignInResult } from './googleSignIn';
export { hydrateSession } from './hydrateSession';
export {
  askForKeyRing,
  KeyRingStore,
  type KeyRingTrouble,
  leaveKeyRingShut,
  openKeyRing,
  troubleIn,
} from './keyRing';
export { sessionSignal } from './sessionSignal';
export { beforeSignOut, forgetStoredTexts } from './signOutSteps';
export {
  type ConsentName,
  type Consents,
  isSignUpComplete,
  pendingSignUpSteps,
  type SignUpStep,
} from './signUpSteps';
export {
  getAuthToken,
  getAuthTokenWhenRestored,
  markTokenRestored,
  setSocketGuestToken,
  waitForTokenRestore,
} from './tokenSlot';
export { useProfileLanguage, useProfileLanguageOr } from './useProfileLanguage';
export type { UserRecord } from './userRecord';
