import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { i18nReady } from '../language';
import { AuthStore } from './authStore';
import { continueWithGoogle } from './continueWithGoogle';
import { GoogleSignIn } from './googleSignIn';
import { renewSessionSignal } from './sessionSignal';

vi.mock('../sockets', () => ({}));
vi.mock('./googleSignIn');

const FAILED = 'No se ha podido entrar con Google. Inténtalo de nuevo.';
const identity = { tipo: 'token', idToken: 'identity' } as const;
const noAccount = {
  ok: false,
  error: 'CONSENT_REQUIRED',
  casillasQueFaltan: ['terms' as const],
} as const;

beforeEach(async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  await i18nReady;
});

afterEach(() => {
  vi.restoreAllMocks();
});

it.each([
  ['the person gives up', { tipo: 'cancelado' }, null, []],
  ['the provider fails', { tipo: 'fallo', motivo: 'http_500' }, null, [['error', FAILED]]],
  ['the attempt breaks', new Error('bridge gone'), null, [['error', FAILED]]],
  ['the service refuses', identity, { ok: false, error: 'sin_token' }, [['error', FAILED]]],
  ['there is no account yet', identity, noAccount, [['consents', ['terms']]]],
  ['the account is new', identity, { ok: true, creada: true }, [['in', true]]],
] as const)('tells the screen when %s', async (_case, attempt, entry, told) => {
  if (attempt instanceof Error) vi.mocked(GoogleSignIn).mockRejectedValue(attempt);
  else vi.mocked(GoogleSignIn).mockResolvedValue(attempt);
  const entrarConGoogle = vi.fn().mockResolvedValue(entry);
  AuthStore.setState({ entrarConGoogle });
  const seen: unknown[] = [];
  await continueWithGoogle({
    signal: new AbortController().signal,
    alEntrar: (creada) => seen.push(['in', creada]),
    alFaltarCasillas: (names) => seen.push(['consents', names]),
    onError: (text) => seen.push(['error', text]),
  });
  expect(seen).toEqual(told);
  expect(entrarConGoogle).toHaveBeenCalledTimes(entry ? 1 : 0);
});

it.each([
  ['its screen has gone', (screen: AbortController) => screen.abort()],
  ['somebody signs in another way', () => renewSessionSignal()],
])('ends without a word when %s before the browser comes back', async (_case, happen) => {
  const screen = new AbortController();
  vi.mocked(GoogleSignIn).mockImplementation(async () => {
    happen(screen);
    return identity;
  });
  const entrarConGoogle = vi.fn();
  AuthStore.setState({ entrarConGoogle });
  const tell = vi.fn();
  await continueWithGoogle({ signal: screen.signal, alEntrar: tell, onError: tell });
  expect([entrarConGoogle.mock.calls, tell.mock.calls]).toEqual([[], []]);
});
