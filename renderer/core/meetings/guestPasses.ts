/** Lets a guest into one meeting again as the same person. */
export interface GuestPass {
  /** The service's credential; nobody here looks into it. */
  guestJwt: string;
  /** In the room. */
  identity: string;
  /** In milliseconds; absent when the service didn't tell. */
  expiresAt?: number;
  displayName?: string;
}

/** By the meeting's code. In memory only: on a shared computer the next guest is somebody else. */
const passes = new Map<string, GuestPass>();

export const GuestCredentialStore = {
  guestPassFor: (joinCode: string): GuestPass | undefined => passes.get(joinCode),

  guestJwtFor: (joinCode: string): string | undefined =>
    passes.get(joinCode)?.guestJwt || undefined,

  /** Two people may join one meeting from one page, one after the other. */
  readGuestPass(joinCode: string, displayName: string): string | undefined {
    const pass = passes.get(joinCode);
    return pass?.displayName === displayName ? pass.guestJwt || undefined : undefined;
  },

  /** A renewal brings no name: it is still the same guest's. */
  saveGuestPass(
    joinCode: string,
    guestJwt: string,
    identity: string,
    expiresAt?: number,
    displayName = passes.get(joinCode)?.displayName,
  ): void {
    passes.set(joinCode, { guestJwt, identity, expiresAt, displayName });
  },

  isSameGuest: (pass: GuestPass | undefined, identity: string): boolean =>
    pass?.identity === identity,
};
