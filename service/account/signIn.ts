import type { Session, Sessions, User } from '../data';
import { type Call, textOf } from '../http';
import type { Events } from '../sockets';
import type { Tokens } from './tokens';

/** An account may be open on this many devices; one more closes the oldest. */
const MAX_DEVICES = 4;

interface Needs {
  sessions: Sessions;
  tokens: Tokens;
  events: Events;
  /** Called while the device can still be told. */
  onClosing(session: Session): void;
}

export type SignIn = ReturnType<typeof createSignIn>;

/** The part that every way of signing in shares: a session for the device, and its token. */
export function createSignIn({ sessions, tokens, events, onClosing }: Needs) {
  function close(session: Session, how?: { isFromAfar: boolean }): void {
    onClosing(session);
    sessions.close(session.id, how);
    events.disconnect(session.id);
  }

  return {
    close: (session: Session) => close(session),
    /** For the list of devices: what that one keeps of the person goes, too. */
    closeFromAfar: (session: Session) => close(session, { isFromAfar: true }),

    open(user: User, call: Call, body: Record<string, unknown>) {
      const deviceId = textOf(body.deviceId);
      const others: Session[] = [];
      for (const session of sessions.openOf(user.id)) {
        if (session.device_id === deviceId) close(session);
        else others.push(session);
      }
      const closed = others.slice(0, Math.max(0, others.length - MAX_DEVICES + 1));
      for (const session of closed) close(session);
      const session = sessions.add({
        user_id: user.id,
        device_id: deviceId,
        device_name: textOf(body.deviceName) || null,
        user_agent: call.headers['user-agent'] ?? null,
        address: call.address || null,
      });
      return {
        token: tokens.issue(session),
        closed_sessions: closed.map(({ device_name }) => ({ device_name })),
      };
    },
  };
}
