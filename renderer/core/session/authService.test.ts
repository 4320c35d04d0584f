/*
 * Drives the session service against faked surroundings: a test puts a reply under a method and
 * path, calls the service, then compares the result, the requests that went out and what was kept.
 * The service is one object for the whole run, and token, stored user and notices outlive a call
 * as well, so the hooks renew the surroundings before a test and clear up after it. A reply can be
 * replaced between two calls, which lets the sign-up test play several attempts in a row.
 */
import i18next from 'i18next';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { i18nReady } from '../language';
import { noticeStore } from '../notices';
import type { Reply } from '../testing';
import { authService } from './authService';
import { announceClosedSessions } from './closedSessions';
import { ANA, fakeSurroundings } from './fakeSurroundings';
import { getAuthToken, markTokenRestored, setAuthToken } from './tokenSlot';

let around: ReturnType<typeof fakeSurroundings>;

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  around = fakeSurroundings();
  markTokenRestored();
  // Some tests compare whole Spanish sentences, so the texts have to be loaded first.
  await i18nReady;
});

// Clearing the local data doesn't reset the address of an unanswered sign-up, which the service
// object itself remembers from one test to the next.
afterEach(() => {
  authService.clearLocalData();
  noticeStore.getState().ocultar();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * The blanks in the password belong to it: login must send them as they are, and the first test
 * compares the request with this object.
 */
const ana = { email: 'ana@example.org', password: ' se cret ' };

// The number 7 becomes the text "7", the empty displayName gives way to display_name, and the
// picture's address leaves no value in the record.
it('reads the user under all the names that fields have had', async () => {
  const user = {
    id: 7,
    username: 'ana',
    displayName: '',
    display_name: 'Ana',
    email: 'ana@example.org',
    profile_picture_url: 'https://stranger.example/ana.png',
    created_at: '2024-01-01',
  };
  around.replies['POST /auth/login'] = { body: { token: 'new', user } };
  const result = await authService.login(ana);
  const record = {
    id: '7',
    username: 'ana',
    displayName: 'Ana',
    email: 'ana@example.org',
    preferredLanguage: 'es',
    createdAt: '2024-01-01',
  };
  expect(result).toEqual({ success: true, user: record });
  expect(authService.getCurrentUser()).toEqual(record);
  expect(around.requests[0]?.body).toMatchObject({ ...ana, deviceName: 'Portátil de Ana' });
});

describe('a refused sign-in', () => {
  // A refusal returns before the new session is accepted, and the data of the session before are
  // cleared only on that later path.
  it('leaves the person before untouched', async () => {
    setAuthToken('token-of-ben');
    localStorage.setItem('@user_language', 'en');
    around.replies['POST /auth/login'] = { status: 401, body: { message: 'Not right.' } };
    expect(await authService.login(ana)).toEqual({ success: false, error: 'Not right.' });
    expect([getAuthToken(), localStorage.getItem('@user_language')]).toEqual([
      'token-of-ben',
      'en',
    ]);
  });

  // Fractions round up, so 12.2 gives 13 and nobody tries too early. A missing, negative or wordy
  // value falls back to 60.
  it.each([
    [12.2, 13],
    ['30 seconds', 30],
    [undefined, 60],
    [-1, 60],
    ['soon', 60],
  ])('that may be tried again after %s says %d seconds', async (retry_after, seconds) => {
    around.replies['POST /auth/login'] = { status: 429, body: { retry_after } };
    const error = i18next.t('auth.errors.tooManyAttempts', { seconds });
    // Both sides of the comparison below use the same translation, so a missing text would equal
    // itself; the number in it proves that it was filled in.
    expect(error).toContain(String(seconds));
    expect(await authService.login(ana)).toEqual({ success: false, error });
  });

  // A 503 counts as no answer even with a body, because an error of 500 or above says nothing
  // about the password. A bare code isn't shown to people; the general sentence takes its place.
  it.each<[Reply, string]>([
    ['no answer', 'No se ha podido conectar. Inténtalo otra vez.'],
    [{ status: 503, body: { error: 'DOWN' } }, 'No se ha podido conectar. Inténtalo otra vez.'],
    [{ status: 401, body: { error: 'INVALID_CREDENTIALS' } }, 'No se ha podido iniciar sesión'],
    [{ status: 403 }, 'No se ha podido iniciar sesión'],
  ])('with %j is told at once, in words for people', async (reply, error) => {
    around.replies['POST /auth/login'] = reply;
    expect(await authService.login(ana)).toEqual({ success: false, error });
    expect(around.requests.length).toBe(1);
  });
});

// The first "taken" is refused, as no earlier attempt went unanswered. After the lost answer the
// address is remembered, so the same 409 now leads to a login with the same credentials, and its
// success counts as the sign-up's.
it('takes up a sign-up whose answer got lost, and no account of somebody else', async () => {
  const consents = {
    accept_terms: true,
    accept_privacy: true,
    accept_error_reports: true,
    accept_marketing: false,
  };
  const register = () => authService.register({ ...ana, ...consents });
  const taken = { status: 409, body: { error: 'EMAIL_TAKEN', message: 'It is taken.' } };
  around.replies['POST /auth/login'] = { body: { token: 'new', user: ANA } };
  around.replies['POST /auth/register'] = taken;
  expect(await register()).toEqual({ success: false, error: 'It is taken.' });
  around.replies['POST /auth/register'] = 'no answer';
  await register();
  around.replies['POST /auth/register'] = taken;
  expect(await register()).toMatchObject({ success: true, user: { id: 'ana' } });
});

// A name of blanks counts as none, so the notice speaks of the oldest session; with two sessions
// it gives their number instead.
it.each([
  [[], null],
  [[{ device_name: ' Móvil ' }], 'Se ha cerrado la sesión de Móvil:'],
  [[{ device_name: '  ' }], 'Se ha cerrado la sesión más antigua:'],
  [[{ device_name: 'Móvil' }, {}], 'Se han cerrado 2 sesiones antiguas:'],
])('tells which sessions a sign-in closed: %j', (list, text) => {
  announceClosedSessions(list);
  const notice = noticeStore.getState().aviso;
  if (text) expect(notice?.mensaje).toContain(text);
  else expect(notice).toBeNull();
});

describe('Google', () => {
  // The second reply is a success, so it is the absent token together with the listed consents
  // that turns it into a question.
  it.each([
    ['which consents are missing', { status: 400, body: { error: 'CONSENT_REQUIRED' } }],
    ['them in an answer without a token', { body: { missing_consents: ['terms', 'privacy'] } }],
  ])('asks for consents when the service tells %s', async (_case, reply) => {
    around.replies['POST /auth/google'] = reply;
    expect(await authService.entrarConGoogle('identity')).toEqual({
      success: false,
      error: 'CONSENT_REQUIRED',
      consentimientosQueFaltan: ['terms', 'privacy'],
    });
  });

  // The second case has a token, but the service won't say whose it is. The token is saved only
  // after its user was read, so none may be left.
  it.each([
    ['sin_token', {}],
    ['sin_usuario', { token: 'new' }],
  ])('fails with %s and leaves no token', async (error, body) => {
    around.replies['POST /auth/google'] = { body };
    around.replies['POST /auth/validate-token'] = { status: 403 };
    expect(await authService.entrarConGoogle('identity')).toEqual({ success: false, error });
    expect(getAuthToken()).toBeNull();
  });
});

describe('the username', () => {
  it('is written into a new token', async () => {
    setAuthToken('old');
    around.replies['POST /auth/username'] = { body: { token: 'new' } };
    expect(await authService.ponerElNombreDeUsuario(' ana ')).toEqual({ success: true });
    expect(around.requests[0]?.body).toEqual({ username: 'ana' });
    expect(getAuthToken()).toBe('new');
  });

  // The length goes from 3 to 20, so 21 is one too many; "añá" is long enough but holds letters
  // outside A to Z.
  it.each([
    ['ab', false],
    ['ana_7', true],
    ['a'.repeat(21), false],
    ['añá', false],
  ])('may be %s: %s', (name, isValid) => {
    expect(authService.validateUsername(name).isValid).toBe(isValid);
  });

  it('can be looked up whatever it holds', async () => {
    // The name is encoded, or its slash would split the path in two.
    around.replies['GET /auth/check-username/a%2Fb%20c'] = { body: { available: true } };
    expect(await authService.checkUsername('a/b c')).toEqual({ available: true });
    expect(await authService.checkUsername('other')).toEqual({ available: false });
  });
});

it.each([
  [
    { status: 200, body: { already_verified: true } },
    { success: true, yaEstaVerificada: true },
  ],
  [{ status: 409 }, { success: false, correoOcupado: true, dominioNoValido: false }],
  [
    { status: 400, body: { error: 'BAD_EMAIL_DOMAIN' } },
    { success: false, correoOcupado: false, dominioNoValido: true },
  ],
])('asks for the verification mail again: %j', async (reply, result) => {
  around.replies['POST /auth/resend-verification'] = reply;
  expect(await authService.reenviarLaVerificacion(' ana@example.org ')).toMatchObject(result);
});

// A 404 counts as asked just like a success, so the person can't tell an unknown address from a
// known one; without an answer, or from 500 on, the request counts as not made.
it.each([
  [{ status: 404 }, true],
  [{ status: 503 }, false],
  ['no answer', false],
] as const)('never tells whether a mail address has an account: %j', async (reply, preguntado) => {
  around.replies['POST /auth/recover-password'] = reply;
  expect(await authService.pedirRecuperarLaContrasena('ana@example.org')).toEqual({ preguntado });
});

it('changes only what it is given', async () => {
  // With every field undefined the call ends before any request.
  expect(await authService.updateProfile({})).toEqual({ success: false, error: 'sin_cambios' });
  expect(around.requests).toEqual([]);
  around.replies['PATCH /users/profile'] = { status: 400, body: { error: 'INVALID_VOICE' } };
  const result = await authService.updateProfile({ voiceGender: 'none' });
  expect(result).toEqual({ success: false, error: 'INVALID_VOICE' });
  expect(around.requests[0]?.body).toEqual({ voice_gender: 'none' });
});

// The text isn't trimmed here, so a blank at the end already makes it invalid.
it.each([
  ['ana@example.org', true],
  ['ana@example', false],
  ['ana@.org', false],
  ['ana@example.org ', false],
  ['a@b@example.org', false],
])('takes "%s" for a mail address: %s', (text, isValid) => {
  expect(authService.validateEmail(text)).toBe(isValid);
});
