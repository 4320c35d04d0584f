import { readToken, signToken } from '../account';

/** What one person may do in one room, and how they appear there. */
export interface Pass {
  room: string;
  identity: string;
  name: string;
  spokenLanguage: string;
  listenLanguage: string;
}

export interface SignedPass extends Pass {
  signedAtMs: number;
}

/** A client shows its pass again when it comes back after a broken connection. */
const LIFETIME_SECONDS = 24 * 3600;

export function signPass(key: Buffer, pass: Pass): string {
  const nbf = Math.floor(Date.now() / 1000);
  const exp = nbf + LIFETIME_SECONDS;
  return signToken(key, { pass: { ...pass, signedAtMs: steadyNow() }, nbf, exp });
}

/** The time of day, but never going back: which pass is older must not depend on a clock that is set. */
export function steadyNow(): number {
  return performance.timeOrigin + performance.now();
}

/** Nothing unless this key signed it, and as a pass: the tokens of sessions have the same key. */
export function readPass(key: Buffer, token: string): SignedPass | null {
  const content = readToken(key, token);
  return content && Number(content.exp) > Date.now() / 1000 ? (content.pass as SignedPass) : null;
}
