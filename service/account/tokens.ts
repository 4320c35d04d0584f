import { createHmac, timingSafeEqual } from 'node:crypto';
import type { Session, Sessions, User, Users } from '../data';

/** The reasons are the words by which Tavio knows that a session has ended. */
export type TokenCheck =
  | { ok: true; user: User; session: Session }
  | {
      ok: false;
      reason:
        | 'INVALID_TOKEN'
        | 'TOKEN_EXPIRED'
        | 'SESSION_INVALID'
        | 'SESSION_CLOSED'
        | 'ACCOUNT_DELETED';
    };

interface Needs {
  signingKey: Buffer;
  lifetimeSeconds: number;
  users: Users;
  sessions: Sessions;
}

export type Tokens = ReturnType<typeof createTokens>;

export function createTokens({ signingKey, lifetimeSeconds, users, sessions }: Needs) {
  return {
    issue(session: Session): string {
      const now = Math.floor(Date.now() / 1000);
      return signToken(signingKey, {
        userId: session.user_id,
        sessionId: session.id,
        iat: now,
        exp: now + lifetimeSeconds,
      });
    },

    isOpen: (sessionId: string) => sessions.open(sessionId) !== undefined,

    check(token: string): TokenCheck {
      const payload = readToken(signingKey, token);
      if (!payload) return { ok: false, reason: 'INVALID_TOKEN' };
      // Also a device that comes back after long learns what it has to forget of the person. What is left
      // of a deleted account has no address.
      if (users.byId(String(payload.userId))?.email === null) {
        return { ok: false, reason: 'ACCOUNT_DELETED' };
      }
      if (sessions.wasClosedFromAfar(String(payload.sessionId))) {
        return { ok: false, reason: 'SESSION_CLOSED' };
      }
      if (Number(payload.exp) < Date.now() / 1000) return { ok: false, reason: 'TOKEN_EXPIRED' };
      const session = sessions.open(String(payload.sessionId));
      const user = session && users.byId(session.user_id);
      return user ? { ok: true, user, session } : { ok: false, reason: 'SESSION_INVALID' };
    },
  };
}

const HEADER = encode({ alg: 'HS256', typ: 'JWT' });

export function signToken(key: Buffer, payload: Record<string, unknown>): string {
  const content = `${HEADER}.${encode(payload)}`;
  return `${content}.${createHmac('sha256', key).update(content).digest('base64url')}`;
}

/** The payload of a token that this key signed, or null. */
export function readToken(key: Buffer, token: string): Record<string, unknown> | null {
  const [header, payload = '', signature = ''] = token.split('.');
  const expected = createHmac('sha256', key).update(`${header}.${payload}`).digest();
  const given = Buffer.from(signature, 'base64url');
  if (header !== HEADER || given.length !== expected.length) return null;
  if (!timingSafeEqual(given, expected)) return null;
  return JSON.parse(Buffer.from(payload, 'base64url').toString('utf8'));
}

function encode(value: Record<string, unknown>): string {
  return Buffer.from(JSON.stringify(value)).toString('base64url');
}
