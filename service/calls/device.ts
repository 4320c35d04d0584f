import type { User } from '../data';
import type { SignedInCall } from '../http';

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
