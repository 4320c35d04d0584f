import type { User } from '../data';
import type { SignedInCall } from '../http';

/** Tavio knows these words, and offers to end the call that is still open. */
export const IN_A_CALL = 'already have an active call';

/** Who asks for a call, and on which of their devices. */
export interface Device {
  user: User;
  sessionId: string;
  /** The host under which the device reaches this service. */
  host: string;
}

export function deviceOf({ user, session, headers }: SignedInCall): Device {
  return { user, sessionId: session.id, host: headers.host ?? '' };
}
