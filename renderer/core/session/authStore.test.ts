/*
 * Drives the session store through whole sign-ins, restorations and sign-outs, and checks what is
 * left in the state, the storage and the sockets. A test sets the answers of the service by method
 * and path in `around.replies`, opens a window with `openWindow`, calls an action and reads
 * `state()` afresh. `around` and `sockets` outlive a window, so opening a second one within a test
 * stands for a restart or a return. Time is fake: a slow answer arrives when the test moves the
 * clock, which lets it place other calls before, during or after a request.
 */
import i18next from 'i18next';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { AUTH_TOKEN_KEY, USER_DATA_KEY } from '../constants';
import type { Reply } from '../testing';
import { ANA, BEN, fakeSurroundings } from './fakeSurroundings';

/**
 * The tests stop at half of this, or 1 ms short of it, to look at the window while a request is
 * still unanswered.
 */
const SLOW_MS = 5000;
/**
 * What one hanging up leaves in `sockets.steps`, in this order. A full sign-out hangs up twice, so
 * the pair appears twice there.
 */
const HUNG_UP = ['calls down', 'messaging down'];

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this object by then.
 * It also survives `vi.resetModules`, so the windows of one test write into the same list of
 * steps.
 */
const sockets = vi.hoisted(() => ({
  steps: [] as string[],
  isUp: false,
  onConnect: new Set<() => void>(),
}));

vi.mock('../sockets', () => ({
  callSocketService: {
    // `goOnline` announces the person if this resolves to true. With `isUp` false no 'online' step
    // is recorded.
    connect: async () => sockets.isUp,
    isConnected: () => sockets.isUp,
    setUserOnline: async () => sockets.steps.push('online'),
    setUserOffline: () => sockets.steps.push('offline'),
    disconnect: () => sockets.steps.push('calls down'),
    // The event name is not looked at: all listeners share one set, and a function added twice
    // counts once.
    on: (_event: string, listener: () => void) => sockets.onConnect.add(listener),
    off: (_event: string, listener: () => void) => sockets.onConnect.delete(listener),
  },
  messagingSocketService: { disconnect: () => sockets.steps.push('messaging down') },
}));

let around: ReturnType<typeof fakeSurroundings>;
/**
 * The browser window object stays the same for all tests. Aborting this signal takes the listeners
 * off it; otherwise stores of earlier tests would still react to 'auth:invalid' and sign out.
 */
let listeners: AbortController;

beforeEach(() => {
  vi.useFakeTimers();
  // Kept quiet, yet still recorded: the sign-out test reads the calls of `console.error`.
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  around = fakeSurroundings();
  listeners = new AbortController();
  sockets.isUp = true;
});

afterEach(() => {
  listeners.abort();
  sockets.steps.length = 0;
  sockets.onConnect.clear();
  localStorage.clear();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * Gives back a function, so the delay starts when the request is made and not when the test
 * prepares the answer.
 */
function slow(reply: Reply): () => Promise<Reply> {
  return () => new Promise((resolve) => setTimeout(() => resolve(reply), SLOW_MS));
}

/** A window of its own: nothing of the modules' memory is shared with the one before. */
async function openWindow() {
  // The store keeps `signingOut`, `validation` and `isSessionKnown` at module level. The imports
  // below have to follow the reset to get new copies of them, as after a restart.
  vi.resetModules();
  const { i18nReady } = await import('../language');
  await i18nReady;
  const session = await import('./index');
  const store = session.AuthStore;
  // As the main window does.
  const signOut = () => store.getState().laSesionYaNoVale();
  window.addEventListener('auth:invalid', signOut, { signal: listeners.signal });
  // The store is created with `skipHydration`, so it restores nothing by itself. Until it is
  // hydrated, `validateSession` waits for up to 3000 ms, which under fake timers pass only when
  // the test moves the clock.
  await session.hydrateSession();
  return { ...session, store, state: store.getState };
}

describe('signing in', () => {
  it('lasts over a restart, and the screens speak the language of the account', async () => {
    const closed_sessions = [{ device_name: 'Phone' }];
    around.replies['POST /auth/login'] = { body: { token: 'new', user: ANA, closed_sessions } };
    const first = await openWindow();
    expect(await first.state().login('ana@example.org', 'secret')).toBe(true);
    // Imported here and not at the top: after the reset in `openWindow`, a static import would be
    // another copy of the module, without this window's notice.
    const { noticeStore } = await import('../notices');
    const { mensaje, duracion } = noticeStore.getState().aviso ?? {};
    expect(mensaje).toContain('Phone has been signed out');
    expect(duracion).toBeGreaterThan(3000);
    expect(first.state()).toMatchObject({ isAuthenticated: true, isLoading: false });
    // No language was stored, so `enter` took the one of the profile. Had there been a stored one,
    // `getUserLanguage()` would not be null and the screens would have kept it.
    expect([i18next.language, localStorage.getItem('@user_language')]).toEqual(['en', 'en']);
    expect(sockets.steps).toEqual(['online']);
    // Fake time does not move by itself. A write waiting for a timer of up to 300 ms gets done
    // here, before the next window reads the storage.
    await vi.advanceTimersByTimeAsync(300);

    const second = await openWindow();
    expect(second.state()).toMatchObject({ isAuthenticated: true, user: { id: 'ana' } });
    expect(second.getAuthToken()).toBe('new');
    // The first lookahead asks for 'ana' somewhere in the text, the second forbids 'new'
    // everywhere: the record may lie in `localStorage`, the token may not.
    expect(JSON.stringify({ ...localStorage })).toMatch(/^(?=.*ana)(?!.*new)/);
  });

  it('waits for the steps that a sign-up still lacks', async () => {
    const needs = { email_verification: true, username: true };
    const { state } = await openWindow();
    around.replies['POST /auth/login'] = { body: { token: 'new', user: { ...ANA, needs } } };
    // True although nobody counts as signed in yet: the flag says that the screen may go on.
    // `enterAsFarAsDone` keeps the user and the open steps, and leaves `isAuthenticated` to
    // `enter`.
    expect(await state().login('ana@example.org', 'secret')).toBe(true);
    expect(state()).toMatchObject({ isAuthenticated: false, faltaPorHacer: needs });

    // `terminarElAlta` reads the user again, so the name chosen during the sign-up comes from this
    // answer and not from the record of the login.
    around.replies['POST /auth/validate-token'] = { body: { user: { ...ANA, username: 'anita' } } };
    await state().terminarElAlta();
    expect(state()).toMatchObject({ isAuthenticated: true, faltaPorHacer: null });
    expect(state().user?.username).toBe('anita');
  });

  // The first text is the service's own message, passed on. The second answer is no refusal, but
  // without a token it counts as a failure all the same.
  it.each([
    ['the service says no', { status: 401, body: { message: 'Not right.' } }, 'Not right.'],
    [
      'there is no token in the answer',
      { body: { user: ANA } },
      'No se ha podido conectar. Inténtalo otra vez.',
    ],
  ])('leaves a text when %s', async (_case, reply, text) => {
    const { state } = await openWindow();
    around.replies['POST /auth/login'] = reply;
    expect(await state().login('ana@example.org', 'secret')).toBe(false);
    expect(state()).toMatchObject({ isAuthenticated: false, isLoading: false, error: text });
  });

  it('marks the consents without which no account is made', async () => {
    const { state } = await openWindow();
    // 'blood' is no consent that the form has a box for. It is dropped, and the one known name
    // left is enough for the text about accepting.
    const refusal = { error: 'CONSENT_REQUIRED', missing: ['privacy', 'blood'] };
    around.replies['POST /auth/register'] = { status: 400, body: refusal };
    const consents = { aceptaCondiciones: true, aceptaPrivacidad: false, aceptaMarketing: false };
    expect(await state().register('ana@example.org', 'secret', consents)).toBe(false);
    expect(state().casillasQueFaltan).toEqual(['privacy']);
    expect(state().error).toBe(i18next.t('legal.mustAccept'));
  });

  // The first request may have made the account although its answer got lost. The repeated one
  // then meets a 409, and the same address and password are used to sign in. What `needs` still
  // lists decides between entering and going on with the sign-up.
  it.each([
    ['a finished account', ANA, true],
    ['the account that was begun', { ...ANA, needs: { username: true } }, false],
  ])('enters %s when a sign-up without an answer is repeated', async (_case, user, isFinished) => {
    const { state } = await openWindow();
    const consents = { aceptaCondiciones: true, aceptaPrivacidad: true, aceptaMarketing: false };
    const register = () => state().register('ana@example.org', 'secret', consents);
    around.replies['POST /auth/register'] = 'no answer';
    expect(await register()).toBe(false);
    around.replies['POST /auth/register'] = { status: 409 };
    around.replies['POST /auth/login'] = { body: { token: 'new', user } };
    expect(await register()).toBe(true);
    expect(state().isAuthenticated).toBe(isFinished);
  });

  // The columns are the case, the user, `created` as the service tells it, and the `creada`
  // expected. In the second row the service says false, but the profile has no voice, so the
  // person is still led through the sign-up and is not yet authenticated.
  it.each([
    ['a new account', ANA, true, true],
    ['an account without a voice', { ...ANA, voice_gender: null }, false, true],
    ['a finished account', ANA, false, false],
  ])('with Google leads %s to the right screen', async (_case, user, created, creada) => {
    const { state } = await openWindow();
    // This answer carries no user; the profile comes from the validation that follows. The fields
    // lie under `data` here and directly in the body in the test of two sign-ins at once: both
    // forms have to work.
    around.replies['POST /auth/google'] = { body: { data: { token: 'new', created } } };
    around.replies['POST /auth/validate-token'] = { body: { user } };
    expect(await state().entrarConGoogle('identity')).toEqual({ ok: true, creada });
    expect(state()).toMatchObject({ isAuthenticated: !creada, entroConGoogle: true });

    // An unfinished account takes the other branch of `enterAsFarAsDone`, which must reset
    // `entroConGoogle` as well, or the mark of the earlier Google entry would stay.
    const unfinished = { ...BEN, needs: { username: true } };
    around.replies['POST /auth/login'] = { body: { token: 'next', user: unfinished } };
    await state().login('ben@example.org', 'secret');
    expect(state().entroConGoogle).toBe(false);
  });

  it('happens once at a time: the last to begin has the window, with token and name', async () => {
    const { state, authService, getAuthToken } = await openWindow();
    around.replies['POST /auth/google'] = { body: { token: 'token-of-ben' } };
    around.replies['POST /auth/validate-token'] = slow({ body: { user: BEN } });
    around.replies['POST /auth/username'] = slow({ body: { token: 'renewed-token-of-ben' } });
    around.replies['POST /auth/login'] = { body: { token: 'token-of-ana', user: ANA } };
    const late = [state().entrarConGoogle('ben'), authService.ponerElNombreDeUsuario('ben')];
    // Enough for the first answers to arrive and the slow requests to go out, but not for the slow
    // answers.
    await vi.advanceTimersByTimeAsync(1);
    // Google's token has been delivered by now, but its profile has not. The window must not hold
    // a token before it knows whose it is.
    expect(getAuthToken()).toBeNull();
    expect(await state().login('ana@example.org', 'secret')).toBe(true);
    await vi.advanceTimersByTimeAsync(SLOW_MS);
    // Both answers for Ben arrive after Ana's login has renewed the session signal. They have to
    // report failure and leave her token and record alone.
    expect(await Promise.all(late)).toMatchObject([{ ok: false }, { success: false }]);
    expect([getAuthToken(), authService.getCurrentUser()?.id, state().user?.id]).toEqual([
      'token-of-ana',
      'ana',
      'ana',
    ]);
  });
});

describe('the profile', () => {
  // The stored profile says 'es' while the service's record of the same person says 'en', which is
  // how a change made on another device looks.
  beforeEach(() => around.leaveSession({ ...ANA, preferredLanguage: 'es' } as typeof ANA));

  it('takes the screens along when its language changes on another device', async () => {
    const { state } = await openWindow();
    await i18next.changeLanguage('es');
    around.replies['POST /auth/validate-token'] = { body: { user: ANA } };
    await state().refreshOwnProfile();
    // `takeProfile` starts the change of language without waiting for it, so it may end after the
    // refresh has.
    await vi.waitFor(() => expect(i18next.language).toBe('en'));

    // The person has chosen another one for the screens of this computer.
    await i18next.changeLanguage('fr');
    // Ben's record brings the language 'es'. The id stays 'ana', as `refreshOwnProfile` drops a
    // record of anybody else. The known language is 'en' and the screens speak 'fr', so the
    // profile changes and the screens do not.
    around.replies['POST /auth/validate-token'] = { body: { user: { ...BEN, id: 'ana' } } };
    await state().refreshOwnProfile();
    expect([state().user?.preferredLanguage, i18next.language]).toEqual(['es', 'fr']);
  });

  it('is not put back by an answer from before a change', async () => {
    const { state, authService } = await openWindow();
    const profile = { ...ANA, preferred_language: 'es' };
    around.replies['POST /auth/validate-token'] = () => {
      // Copied when the request is made. Without the copy, the PATCH below would change the answer
      // already under way, and there would be no outdated one to test with.
      const body = { user: { ...profile } };
      return slow({ body })();
    };
    around.replies['PATCH /users/profile'] = () => {
      profile.preferred_language = 'de';
      return { body: { user: profile } };
    };
    const refreshed = state().refreshOwnProfile();
    await vi.advanceTimersByTimeAsync(1);
    expect(await state().updateProfile({ preferredLanguage: 'de' })).toBe(true);
    // The outdated answer, still with 'es', arrives in this step and must not replace 'de'.
    await vi.advanceTimersByTimeAsync(SLOW_MS);
    expect(authService.getCurrentUser()?.preferredLanguage).toBe('de');
    // Leaves time for a second reading, whose copy would be made after the change.
    await vi.advanceTimersByTimeAsync(SLOW_MS);
    await refreshed;
    expect(state().user?.preferredLanguage).toBe('de');
  });
});

describe('a restored session', () => {
  it('is looked at once, and later without taking the screens away', async () => {
    around.leaveSession(ANA);
    around.replies['POST /auth/validate-token'] = { body: { user: ANA } };
    const { state, store } = await openWindow();
    const busy: boolean[] = [];
    store.subscribe(({ isLoading }) => busy.push(isLoading));

    // The second call gets the promise of the first, kept in `validation`, hence a single request.
    const answers = [state().validateSession(), state().validateSession()];
    expect(await Promise.all(answers)).toEqual([true, true]);
    expect(around.count('POST /auth/validate-token')).toBe(1);
    expect(busy).toContain(true);

    // The first look has set `isSessionKnown`, so from here on a look must not raise `isLoading`,
    // which would take the screens away.
    busy.length = 0;
    expect(await state().validateSession()).toBe(true);
    expect(around.count('POST /auth/validate-token')).toBe(2);
    expect(busy).not.toContain(true);
  });

  // None of the three says anything about the token, so none may end the session. The person stays
  // signed in with the stored record, and a listener for 'connect' brings the next look.
  it.each([
    ['no answer', 'no answer'],
    ['an error of the service', { status: 503 }],
    ['the page of a hotel network', { body: null }],
  ] as const)('outlives %s, and is looked at again once connected', async (_case, reply) => {
    around.leaveSession(ANA);
    around.replies['POST /auth/validate-token'] = reply;
    sockets.isUp = false;
    const { state } = await openWindow();
    const answer = state().validateSession();
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await answer).toBe(true);
    expect(state()).toMatchObject({ isAuthenticated: true, isLoading: false, user: { id: 'ana' } });

    around.replies['POST /auth/validate-token'] = { body: { user: { ...ANA, username: 'anita' } } };
    // The listener takes itself out of the set while the loop runs over it, which a `Set` allows.
    // Were it to stay, each later connection would start another validation.
    for (const listener of sockets.onConnect) listener();
    await vi.waitFor(() => expect(state().user?.username).toBe('anita'));
    expect(sockets.onConnect.size).toBe(0);
  });

  it.each([
    ['that is refused', 'token', { status: 403 }],
    ['without a token', '', { body: { user: ANA } }],
  ])('%s ends, also for the next start', async (_case, token, reply) => {
    around.leaveSession(ANA, token);
    around.replies['POST /auth/validate-token'] = reply;
    const { state } = await openWindow();
    expect(await state().validateSession()).toBe(false);
    expect(state()).toMatchObject({ isAuthenticated: false, isLoading: false, user: null });
    await vi.advanceTimersByTimeAsync(300);
    expect(around.stored.get('auth-storage')).toMatchObject({ state: { isAuthenticated: false } });
  });

  // In both cases Ana's record is stored and Ben turns out to be the person. `validateSession`
  // ignores the arguments that `login` needs, so one call serves both.
  it.each([
    ["the token is another one's than the record", 'validateSession'],
    ['somebody else signs in', 'login'],
  ] as const)('is cleared away before the next person is there, when %s', async (_case, way) => {
    around.leaveSession(ANA, 'token-of-ben');
    around.replies['POST /auth/validate-token'] = { body: { user: BEN } };
    around.replies['POST /auth/login'] = { body: { token: 'token-of-ben', user: BEN } };
    const { state, currentAccountId } = await openWindow();
    const heldWhenTold: unknown[] = [];
    // `dispatchEvent` runs its listeners before it returns, so this notes who is in the store at
    // that very moment. It has to be Ana still: whoever clears up needs to know whose things they
    // are.
    const tell = () => heldWhenTold.push(currentAccountId());
    window.addEventListener('auth:otra-cuenta', tell, { signal: listeners.signal });
    expect(await state()[way]('ben@example.org', 'secret')).toBe(true);
    expect(heldWhenTold).toEqual(['ana']);
    expect(currentAccountId()).toBe('ben');
  });
});

describe('signing out', () => {
  beforeEach(() => {
    around.leaveSession(ANA);
    around.replies['POST /auth/validate-token'] = { body: { user: ANA } };
  });

  it('goes through every step, whatever fails, and leaves nothing behind', async () => {
    const { state, getAuthToken } = await openWindow();
    await state().validateSession();
    around.desktop.callWindow.close.mockRejectedValue(new Error('stuck'));
    localStorage.setItem('@user_language', 'en');
    const purge = around.desktop.borrarElAlmacenLocalDeVerdad;
    let purged: string[] = [];
    // Overwritten at each purge, so in the end it holds the keys seen by the last one. By then the
    // record of the user has to be gone from `localStorage`.
    purge.mockImplementation(async () => {
      purged = Object.keys(localStorage);
      return { success: true };
    });
    await state().logout();

    expect(console.error).toHaveBeenCalledWith(
      expect.stringContaining('Error en logout (cerrar la ventana de llamada):'),
      expect.anything(),
    );
    expect(around.desktop.meetingWindow.close).toHaveBeenCalled();
    expect(around.desktop.localTranslationWindow.close).toHaveBeenCalled();
    // One 'offline' and two hangings up, although closing the call window failed in between: a
    // step that fails is logged and the others still run.
    expect(sockets.steps).toEqual(['offline', ...HUNG_UP, ...HUNG_UP]);
    expect(around.requests.at(-1)).toMatchObject({
      call: 'POST /auth/logout',
      authorization: 'Bearer token-of-ana',
    });
    expect(around.desktop.borrarLosFicherosDeLaCuenta).toHaveBeenLastCalledWith('ana', {
      withRecordings: true,
      withDatabase: false,
    });
    expect(state()).toMatchObject({ user: null, isAuthenticated: false, isLoading: false });
    expect(getAuthToken()).toBeNull();
    expect(purge).toHaveBeenCalledTimes(3);
    expect(purged).not.toContain(USER_DATA_KEY);
    // A write that was still waiting would bring the record back now, after the sign-out has
    // ended.
    await vi.advanceTimersByTimeAsync(300);
    expect(around.stored).toEqual(new Map([['tavio.rastro.purgado.v2', true]]));
    expect(localStorage.getItem(USER_DATA_KEY)).toBeNull();
  });

  it('leaves the sign-in in its language, and the next person has their own', async () => {
    const { state } = await openWindow();
    localStorage.setItem('@user_language', 'en');
    await state().logout();
    await openWindow();
    expect(i18next.language).toBe('en');
    // `state` still belongs to the first window. The sign-out removed the stored language, so
    // `enter` takes Ben's, and the screens go from 'en' to 'es'.
    around.replies['POST /auth/login'] = { body: { token: 'token-of-ben', user: BEN } };
    expect(await state().login('ben@example.org', 'secret')).toBe(true);
    expect(i18next.language).toBe('es');
  });

  it('is final at once, although the service is only told later', async () => {
    const { state } = await openWindow();
    around.replies['POST /auth/logout'] = slow({});
    const signedOut = state().logout();
    // Halfway: the request is out and unanswered, so whatever is checked next cannot depend on the
    // service.
    await vi.advanceTimersByTimeAsync(SLOW_MS / 2);
    expect(around.requests.at(-1)?.authorization).toBe('Bearer token-of-ana');
    // What goes is known before anything is waited for, and gone before the service is.
    const wipes = around.desktop.borrarLosFicherosDeLaCuenta.mock.calls as unknown[][];
    const gone = { withRecordings: true, withDatabase: false };
    expect(wipes).toEqual([
      ['ana', { ...gone, isLater: true }],
      ['ana', gone],
    ]);
    // The person quits, and comes back.
    const { state: next, getAuthToken } = await openWindow();
    expect([next().isAuthenticated, next().user, getAuthToken()]).toEqual([false, null, null]);
    // The other half lets the first window finish its sign-out within this test.
    await vi.advanceTimersByTimeAsync(SLOW_MS / 2);
    await signedOut;
  });

  // `taken` is the pair of `withRecordings` and `withDatabase`, or null when no file may be
  // touched. An account deleted elsewhere gives [false, true]: the database goes, the recordings
  // stay. With the wish noted on this computer both go.
  it.each([
    ['nobody knows why', undefined, null],
    ['it was one device too many', 'SESSION_INVALID', null],
    ['the person closed it elsewhere', 'SESSION_CLOSED', [false, false]],
    ['somebody else deleted the account', 'ACCOUNT_DELETED', [false, true]],
    ['the person asked here for the deletion', 'ACCOUNT_DELETED', [true, true]],
  ])('takes from the computer what the person wants gone when %s', async (_why, reason, taken) => {
    const { state, deletionWish } = await openWindow();
    if (taken?.[0]) deletionWish.note('ana');
    await state().laSesionYaNoVale(reason);
    const wipe = around.desktop.borrarLosFicherosDeLaCuenta;
    if (!taken) return expect(wipe).not.toHaveBeenCalled();
    const [withRecordings, withDatabase] = taken;
    expect(wipe).toHaveBeenLastCalledWith('ana', { withRecordings, withDatabase });
  });

  it('takes the recordings along for who closes all sessions, whose end is told before the answer', async () => {
    const { state } = await openWindow();
    // Not awaited, so `logout` finds the sign-out running and turns its `isOwnWish` to true. That
    // is why the recordings go too, and why no reason is shown at the end.
    const refused = state().laSesionYaNoVale('SESSION_CLOSED');
    await Promise.all([refused, state().logout()]);
    const wipe = around.desktop.borrarLosFicherosDeLaCuenta;
    expect(wipe).toHaveBeenLastCalledWith('ana', { withRecordings: true, withDatabase: false });
    expect(state().error).toBeNull();
  });

  it('happens once when the service refuses the token, also that of the sign-out', async () => {
    const { state, authService } = await openWindow();
    await state().validateSession();
    for (const call of ['POST /auth/validate-token', 'POST /auth/logout', 'PATCH /users/profile']) {
      around.replies[call] = { status: 401 };
    }
    await Promise.all([
      authService.validateToken(),
      authService.updateProfile({ displayName: 'Ana' }),
      state().validateSession(),
    ]);
    // The sign-out may have been started by the 'auth:invalid' listener, whose promise nobody
    // holds. The text is set after its last step, so it marks the end.
    await vi.waitFor(() => expect(state().error).toBe(i18next.t('auth.sesionAnulada')));
    expect(state().isAuthenticated).toBe(false);
    expect(around.count('POST /auth/logout')).toBe(1);
    // A second run would have left another 'offline' here.
    expect(sockets.steps).toEqual(['offline', ...HUNG_UP, ...HUNG_UP]);
  });

  it('gives no reason when the person wanted it, even if the session had ended before', async () => {
    const { state } = await openWindow();
    await state().validateSession();
    const refusals = vi.fn();
    window.addEventListener('auth:invalid', refusals, { signal: listeners.signal });
    // The sign-out's own request is refused as well. That must not be announced as 'auth:invalid',
    // since the token was about to end anyway.
    around.replies['POST /auth/logout'] = { status: 401 };
    const signedOut = state().logout();
    // Another request is refused meanwhile.
    const refused = state().laSesionYaNoVale();
    await Promise.all([signedOut, refused]);
    expect(refusals).not.toHaveBeenCalled();
    expect(state()).toMatchObject({ isAuthenticated: false, error: null });
  });

  it('hangs up once more what came back while the service was told', async () => {
    const { state } = await openWindow();
    around.replies['POST /auth/logout'] = slow({});
    const signedOut = state().logout();
    await vi.advanceTimersByTimeAsync(SLOW_MS - 1);
    // Forgets the first hanging up. What is recorded from here on comes after the answer, which
    // arrives with the last millisecond.
    sockets.steps.length = 0;
    await vi.advanceTimersByTimeAsync(1);
    await signedOut;
    expect(sockets.steps).toEqual(HUNG_UP);
  });

  it('is not undone by the end of a sign-up that was still under way', async () => {
    const { state } = await openWindow();
    await state().validateSession();
    await state().logout();
    // The token is gone, so this has to return early. Going on to `enter` would set
    // `isAuthenticated` with no user in the window.
    await state().terminarElAlta();
    expect(state()).toMatchObject({ user: null, isAuthenticated: false });
  });

  it('takes nothing from the session that begins right after it', async () => {
    const { state, getAuthToken } = await openWindow();
    around.replies['POST /auth/logout'] = slow({});
    around.replies['POST /auth/login'] = { body: { token: 'token-of-ben', user: BEN } };
    const signedOut = state().logout();
    // `begin` waits for the running sign-out, so the login is sent after its last steps; these
    // would otherwise remove Ben's token and record.
    const signedIn = state().login('ben@example.org', 'secret');
    await vi.advanceTimersByTimeAsync(SLOW_MS);
    await Promise.all([signedOut, signedIn]);
    expect(state()).toMatchObject({ isAuthenticated: true, user: { id: 'ben' } });
    expect(getAuthToken()).toBe('token-of-ben');
    await vi.advanceTimersByTimeAsync(300);
    expect(around.stored.get(AUTH_TOKEN_KEY)).toBe('token-of-ben');
    expect(around.stored.get('auth-storage')).toMatchObject({ state: { isAuthenticated: true } });
  });

  it('is not undone by an answer that comes after it', async () => {
    const { state, authService } = await openWindow();
    await state().validateSession();
    around.replies['POST /auth/validate-token'] = slow({ body: { user: ANA } });
    around.replies['PATCH /users/profile'] = slow({ body: { user: ANA } });
    // Two guards are tested. `updateProfile` compares the account before and after its wait, 'ana'
    // against null. `refreshOwnProfile` takes a valid answer also when the store has no user, so
    // there `validateToken` must not call the late answer valid.
    const late = [state().refreshOwnProfile(), state().updateProfile({ displayName: 'Ana' })];
    await state().logout();
    await vi.advanceTimersByTimeAsync(SLOW_MS);
    await Promise.all(late);
    expect(state().user).toBeNull();
    expect(authService.getCurrentUser()).toBeNull();
  });
});

// Null and undefined both mean that nobody is there, so work begun without an account still counts
// as belonging to the same one.
it('tells two accounts apart, and takes none for none', async () => {
  const { sameAccount } = await openWindow();
  expect(sameAccount(null, undefined)).toBe(true);
  expect(sameAccount('ana', null)).toBe(false);
  expect(sameAccount('ana', 'ana')).toBe(true);
});
