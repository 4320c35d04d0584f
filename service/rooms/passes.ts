import { readToken, signToken } from '../account';

/** What one person may do in one room, and how they appear there. */
export interface Pass {
  room: string;
  identity: string;
  name: string;
  spokenLanguage: string;
  listenLanguage: string;
  canPublish?: boolean;
  metadata?: string;
  attributes?: Record<string, string>;
}

/** A client shows its pass again when it comes back after a broken connection. */
const LIFETIME_SECONDS = 24 * 3600;

export function signPass(key: Buffer, pass: Pass): string {
  return signToken(key, { pass, exp: Math.floor(Date.now() / 1000) + LIFETIME_SECONDS });
}

/** Nothing unless this key signed it, and as a pass: the tokens of sessions have the same key. */
export function readPass(key: Buffer, token: string): Pass | null {
  const content = readToken(key, token);
  return content && Number(content.exp) > Date.now() / 1000 ? (content.pass as Pass) : null;
}
