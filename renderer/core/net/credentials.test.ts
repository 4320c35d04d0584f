/*
 * Checks which tokens count as usable, which one a request carries and which texts mean a refused
 * session. The clock starts at a fixed second, and `tokenWith` builds tokens around it; their
 * signature is a mere word, as the code looks only at the shape and the payload. In the tests of
 * the clocks the order matters: what has been learned of the service's time changes the next
 * verdict.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import {
  clearAuthToken,
  markTokenRestored,
  setAuthToken,
  setSocketGuestToken,
} from '../session/tokenSlot';
import { learnServiceClock } from '../times';
import {
  authHeader,
  decodeJwtPayload,
  isAuthFailure,
  isUsableToken,
  learnServiceTime,
} from './credentials';

const NOW_SECONDS = 1_800_000_000;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW_SECONDS * 1000 });
});

afterEach(() => {
  vi.useRealTimers();
});

/**
 * Does the reverse of `decodeJwtPayload`: UTF-8 bytes first, as `btoa` takes no character above
 * 255, then the alphabet for URLs without padding.
 */
function tokenWith(payload: unknown): string {
  const bytes = new TextEncoder().encode(JSON.stringify(payload));
  const base64 = btoa(String.fromCharCode(...bytes));
  return `head.${base64.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '')}.sign`;
}

// Both limits are still good: `exp` may equal the present second, and `iat` may lie 60 seconds
// ahead, but not 61.
it.each([
  ['fresh', { iat: NOW_SECONDS, exp: NOW_SECONDS + 60 }, true],
  ['in its last second', { exp: NOW_SECONDS }, true],
  ['expired', { exp: NOW_SECONDS - 1 }, false],
  ['from a clock that is a little ahead', { iat: NOW_SECONDS + 60 }, true],
  ['from the future', { iat: NOW_SECONDS + 61 }, false],
  ['without times', { exp: 'soon' }, true],
  ['with a payload that is no record', 7, false],
])('judges a token %s', (_name, payload, isUsable) => {
  expect(isUsableToken(tokenWith(payload))).toBe(isUsable);
});

it('reads names in any script, and nothing from what is no token', () => {
  expect(decodeJwtPayload(tokenWith({ name: 'Zoë 東京 ÿ?>' }))).toEqual({ name: 'Zoë 東京 ÿ?>' });
  // "a.!.c" has the shape of a token, but `atob` throws on its payload, which becomes null.
  for (const text of ['', 'opaque', 'a.b', 'a.!.c', 'a..c']) {
    expect(decodeJwtPayload(text), text).toBeNull();
    expect(isUsableToken(text), text).toBe(false);
  }
});

it('goes by the time of the service where the clock of this computer is days behind', () => {
  const serviceNow = NOW_SECONDS + 2 * 24 * 3600;
  const token = tokenWith({ iat: serviceNow, exp: serviceNow + 600 });
  expect(isUsableToken(token)).toBe(false);
  learnServiceTime(token);
  expect(isUsableToken(token)).toBe(true);
  // One second more than the 600 that the token lasts. By the computer's own clock it is still
  // from the future, so neither clock accepts it.
  vi.advanceTimersByTime(601_000);
  expect(isUsableToken(token)).toBe(false);

  // Somebody sets the clock, and the service gives out the next token.
  vi.setSystemTime((serviceNow + 700) * 1000);
  expect(isUsableToken(tokenWith({ iat: serviceNow + 700, exp: serviceNow + 701 }))).toBe(true);
});

it('can use a token although the clock of this computer is days ahead', () => {
  const token = tokenWith({ iat: NOW_SECONDS, exp: NOW_SECONDS + 600 });
  vi.setSystemTime((NOW_SECONDS + 2 * 24 * 3600) * 1000);
  learnServiceClock(Date.now());
  expect(isUsableToken(token)).toBe(false);
  // `learnServiceTime` could not do this, as it only moves the clock forward.
  learnServiceClock(NOW_SECONDS * 1000);
  expect(isUsableToken(token)).toBe(true);
});

it('prefers the session of a person to that of a guest', async () => {
  // Without a token `authHeader` would otherwise wait for the session to come back.
  markTokenRestored();
  expect(await authHeader()).toEqual({});
  setSocketGuestToken('guest');
  expect(await authHeader()).toEqual({ Authorization: 'Bearer guest' });
  setAuthToken('person');
  expect(await authHeader()).toEqual({ Authorization: 'Bearer person' });
  clearAuthToken();
  setSocketGuestToken();
  expect(await authHeader()).toEqual({});
});

it.each([
  ['TOKEN_EXPIRED', true],
  ['Authentication error', true],
  ['401 Unauthorized', true],
  ['xhr poll error', false],
  ['', false],
])('takes "%s" for a refusal of the session: %s', (text, isRefusal) => {
  expect(isAuthFailure(text)).toBe(isRefusal);
});
