import { readToken, signToken } from '../account';

/** Who a guest is, and in which meeting; it opens nothing else. */
interface GuestPass {
  meetingId: string;
  identity: string;
}

/** What the letter to somebody who is invited by mail brings along. */
export interface Invitation {
  meetingId: string;
  email: string;
}

export type GuestPasses = ReturnType<typeof createGuestPasses>;

export function createGuestPasses(signingKey: Buffer, lifetimeMs: number) {
  return {
    issue(guest: GuestPass) {
      const expiresAt = Date.now() + lifetimeMs;
      const token = signToken(signingKey, { guest, exp: expiresAt / 1000 });
      return { guest_jwt: token, guest_jwt_expires_at: expiresAt };
    },

    /** A lapsed pass still tells who comes back, but opens nothing. */
    read(token: string): { guest: GuestPass; isValid: boolean } | null {
      const content = readToken(signingKey, token);
      if (!content?.guest) return null;
      const isValid = Number(content.exp) > Date.now() / 1000;
      return { guest: content.guest as GuestPass, isValid };
    },

    /** For somebody invited by mail: it takes the place of the passcode. */
    invite: (meetingId: string, email: string): string =>
      signToken(signingKey, { invitation: { meetingId, email } }),

    readInvitation(token: string): Invitation | null {
      const content = readToken(signingKey, token);
      return (content?.invitation as Invitation | undefined) ?? null;
    },
  };
}
