import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { GoogleSignIn } from './googleSignIn';

const texts = { titulo: 'Back', cuerpo: 'Close this' };
const volverA = 'http://127.0.0.1:4000';

const google = {
  abrirBucle: vi.fn(),
  esperar: vi.fn(),
  cancelar: vi.fn(),
};
const fetchToken = vi.fn<(address: string, options: RequestInit) => Promise<Response>>();

/** The browser comes back with this; the state is the attempt's own unless the answer has another. */
function comeBackWith(answer: Record<string, string>): void {
  google.esperar.mockImplementation(async (address: string) => {
    const state = new URL(address).searchParams.get('state') ?? '';
    return { success: true, url: `${volverA}/?${new URLSearchParams({ state, ...answer })}` };
  });
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.stubGlobal('desktopApi', { google });
  vi.stubGlobal('fetch', fetchToken);
  google.abrirBucle.mockResolvedValue({ success: true, volverA });
  google.cancelar.mockResolvedValue({ success: true });
  fetchToken.mockImplementation(async () => Response.json({ id_token: 'identity' }));
  comeBackWith({ code: 'the code' });
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  for (const mock of [fetchToken, ...Object.values(google)]) mock.mockReset();
});

it('proves to the provider that the one who asked is the one who comes back', async () => {
  expect(await GoogleSignIn(texts)).toEqual({ tipo: 'token', idToken: 'identity' });
  expect(google.abrirBucle).toHaveBeenCalledWith(texts);
  const asked = new URL(google.esperar.mock.calls[0]?.[0]).searchParams;
  const exchanged = new URLSearchParams(String(fetchToken.mock.calls[0]?.[1].body));
  const verifier = exchanged.get('code_verifier') ?? '';
  expect(verifier).toMatch(/^[\w-]{86}$/);
  expect(asked.get('state')).toMatch(/^[\w-]{43}$/);
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(verifier));
  const challenge = btoa(String.fromCharCode(...new Uint8Array(digest)));
  expect(asked.get('code_challenge')).toBe(
    challenge.replaceAll('+', '-').replaceAll('/', '_').replace('=', ''),
  );
  expect(Object.fromEntries(asked)).toMatchObject({
    redirect_uri: volverA,
    response_type: 'code',
    scope: 'openid email profile',
    code_challenge_method: 'S256',
    prompt: 'select_account',
  });
  expect([...exchanged.keys()]).toEqual([
    'client_id',
    'code',
    'code_verifier',
    'grant_type',
    'redirect_uri',
  ]);
  expect(exchanged.get('code')).toBe('the code');
});

describe('an attempt', () => {
  it.each([
    ['the person declines', { error: 'access_denied' }, { tipo: 'cancelado' }],
    ['the provider fails', { error: 'server_error' }, { tipo: 'fallo', motivo: 'server_error' }],
    ['no code comes', {}, { tipo: 'fallo', motivo: 'sin_codigo' }],
    [
      'somebody else comes back',
      { state: 'foreign', code: 'their code' },
      { tipo: 'fallo', motivo: 'estado_ajeno' },
    ],
  ])('ends without an exchange when %s', async (_case, answer, result) => {
    comeBackWith(answer);
    expect(await GoogleSignIn(texts)).toEqual(result);
    expect(fetchToken).not.toHaveBeenCalled();
  });

  it.each([
    ['CANCELADO', { tipo: 'cancelado' }],
    ['PLAZO_AGOTADO', { tipo: 'cancelado' }],
    ['sin_navegador', { tipo: 'fallo', motivo: 'sin_navegador' }],
  ])('ends when the way back closes with %s', async (error, result) => {
    google.esperar.mockResolvedValue({ success: false, error });
    expect(await GoogleSignIn(texts)).toEqual(result);
  });

  it('closes the way back when it breaks', async () => {
    google.esperar.mockRejectedValue(new Error('bridge gone'));
    await expect(GoogleSignIn(texts)).rejects.toThrow('bridge gone');
    expect(google.cancelar).toHaveBeenCalled();
  });

  it.each([
    [
      'invalid_grant: Too old.',
      async () =>
        Response.json({ error: 'invalid_grant', error_description: 'Too old.' }, { status: 400 }),
    ],
    ['http_500', async () => new Response('<html>', { status: 500 })],
    ['sin_id_token', async () => Response.json({})],
    ['sin_respuesta', () => Promise.reject(new TypeError('Failed to fetch'))],
  ])('fails with the reason of the exchange: %s', async (motivo, answer) => {
    fetchToken.mockImplementation(answer);
    expect(await GoogleSignIn(texts)).toEqual({ tipo: 'fallo', motivo });
  });
});
