import { getAuthToken, getSocketGuestToken, waitForTokenRestore } from '../session/tokenSlot';
import { learnServiceClock, serviceNow } from '../times';
import { asRecord, safeJsonParse } from './json';

const JWT_SHAPE = /^[^.\s]+\.[^.\s]+\.[^.\s]+$/;
/** The clocks of the service and of this computer differ a little. */
const MAX_CLOCK_DIFFERENCE_SECONDS = 60;
/** Its sessions ended with it, and nobody can sign in again. */
export const ACCOUNT_DELETED = 'ACCOUNT_DELETED';
/** The person has ended it on another device. */
export const SESSION_CLOSED = 'SESSION_CLOSED';
const REFUSALS = [
  'INVALID_TOKEN',
  'TOKEN_EXPIRED',
  'SESSION_INVALID',
  SESSION_CLOSED,
  ACCOUNT_DELETED,
];

/** The session's token, else that of a guest. */
export async function getRequestToken(): Promise<string | null> {
  if (!getAuthToken()) await waitForTokenRestore();
  return getAuthToken() ?? getSocketGuestToken();
}

/** For plain requests to the service. Whoever adds it makes sure that the address is the service's. */
export async function authHeader(): Promise<{ Authorization?: string }> {
  const token = await getRequestToken();
  return token ? { Authorization: `Bearer ${token}` } : {};
}

/** Null for a token that can't be read. Says nothing about whether the service accepts it. */
export function decodeJwtPayload(token: string): Record<string, unknown> | null {
  try {
    const base64 = (token.split('.')[1] ?? '').replace(/-/g, '+').replace(/_/g, '/');
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
    const payload = safeJsonParse(new TextDecoder().decode(bytes));
    return payload === asRecord(payload) ? asRecord(payload) : null;
  } catch {
    return null;
  }
}

/**
 * Takes the time from a token that the service has given this computer: where the clock here is behind,
 * each new token would seem to come from the future, and nothing would ever connect.
 */
export function learnServiceTime(token: string): void {
  const { iat } = decodeJwtPayload(token) ?? {};
  if (typeof iat === 'number' && iat * 1000 > serviceNow()) learnServiceClock(iat * 1000);
}

/**
 * Whether it is worth showing to the service: well-formed, issued already and not expired. One clock
 * that says so is enough: somebody may have set this computer's since the service's was read.
 */
export function isUsableToken(token: string | null | undefined): token is string {
  if (!token || !JWT_SHAPE.test(token)) return false;
  const payload = decodeJwtPayload(token);
  if (!payload) return false;
  const { iat, exp } = payload;
  return [Date.now(), serviceNow()].some((time) => {
    const now = Math.floor(time / 1000);
    const isFromFuture = typeof iat === 'number' && iat > now + MAX_CLOCK_DIFFERENCE_SECONDS;
    const isExpired = typeof exp === 'number' && exp < now;
    return !isFromFuture && !isExpired;
  });
}

/** Whether a connection was refused because of who asks, and not because of the network. */
export function isAuthFailure(text: string | null | undefined): boolean {
  if (!text) return false;
  return REFUSALS.includes(text) || /authentication|unauthorized/i.test(text);
}

/**
 * Tells the window that the service no longer accepts its session. The refusal of another token than
 * the present one says nothing about it: somebody may have signed in while the answer was under way.
 */
export function reportRefusal(refusedToken: string | null, answer: unknown): void {
  if (refusedToken !== getAuthToken()) return;
  const { error: detail } = asRecord(answer);
  window.dispatchEvent(new CustomEvent('auth:invalid', { detail }));
}
