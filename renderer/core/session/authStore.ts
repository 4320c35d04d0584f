import i18next from 'i18next';
import { create } from 'zustand';
import { createJSONStorage, persist } from 'zustand/middleware';
import { changeAppLanguage, currentUiLanguage } from '../language';
import { logger } from '../log';
import { ACCOUNT_DELETED, parseLanguageCode } from '../net';
import { callSocketService } from '../sockets';
import { getUserLanguage } from '../storage';
import { authService, type LoggedIn, type ProfileChanges } from './authService';
import { announceClosedSessions } from './closedSessions';
import { DesktopStorage } from './desktopStorage';
import { renewSessionSignal, sessionSignal } from './sessionSignal';
import { type Ending, runSignOutSteps } from './signOutSteps';
import { type ConsentName, type Consents, isSignUpComplete, type SignUpNeeds } from './signUpSteps';
import type { UserRecord } from './userRecord';
import { waitUntil } from './waitUntil';

const STORED_AS = 'auth-storage';
const LONGEST_WAIT_FOR_HYDRATION_MS = 3000;
/** Meanwhile the person sees none of their messages. Without an answer there is another look later. */
const LONGEST_LOOK_MS = 3000;

interface SessionState {
  /** Also while the sign-up is unfinished. */
  user: UserRecord | null;
  /** Signed in, with nothing left to do in the sign-up. */
  isAuthenticated: boolean;
  entroConGoogle: boolean;
  /** Somebody signs in, up or out, or it is not yet known whether the session is good: no screen then. */
  isLoading: boolean;
  /** What the login and register screens show. */
  error: string | null;
  casillasQueFaltan: ConsentName[];
  faltaPorHacer: SignUpNeeds | null;
}

type GoogleEntry =
  { ok: true; creada: boolean } | { ok: false; error?: string; casillasQueFaltan?: ConsentName[] };

interface AuthState extends SessionState {
  /** The state of the last start has been read, or there is none to read. */
  _hasHydrated: boolean;

  /** Each action catches its own failures. The flag says whether the screen may go on. */
  login(email: string, password: string): Promise<boolean>;
  register(email: string, password: string, consents: Consents): Promise<boolean>;
  /** The last step of a sign-up. */
  terminarElAlta(): Promise<void>;
  /** `creada` also stands for an older account whose profile was never finished. */
  entrarConGoogle(idToken: string, consents?: Consents): Promise<GoogleEntry>;
  logout(): Promise<void>;
  /** The service no longer accepts this window's token, and may say why. */
  laSesionYaNoVale(reason?: unknown): Promise<void>;
  refreshOwnProfile(): Promise<void>;
  /** Whether the person is signed in, as far as can be known now. */
  validateSession(): Promise<boolean>;
  updateProfile(changes: ProfileChanges): Promise<boolean>;
  checkUsername(name: string): Promise<{ available: boolean }>;
  setUser(user: UserRecord | null): void;
  clearError(): void;
  setHasHydrated(hasHydrated: boolean): void;
}

const SIGNED_OUT: SessionState = {
  user: null,
  isAuthenticated: false,
  entroConGoogle: false,
  isLoading: false,
  error: null,
  casillasQueFaltan: [],
  faltaPorHacer: null,
};

let signingOut: (Ending & { end: Promise<void> }) | undefined;
let validation: Promise<boolean> | undefined;
/** `isLoading` takes the screens away: once there are some, a look at the session leaves them. */
let isSessionKnown = false;

/** Who is signed in, in this window. Each window has its own, restored from the same record. */
export const AuthStore = create<AuthState>()(
  persist(
    (set, get) => ({
      ...SIGNED_OUT,
      _hasHydrated: false,

      async login(email, password) {
        const signal = await begin();
        try {
          const result = await authService.login({ email, password });
          if (signal.aborted) return false;
          if (!result.success) {
            const error = result.error || i18next.t('auth.errors.loginFailed');
            set({ isLoading: false, error });
            return false;
          }
          await enterAsFarAsDone(result);
          return true;
        } catch (error) {
          breakOff(error);
          return false;
        }
      },

      async register(email, password, consents) {
        const signal = await begin();
        set({ casillasQueFaltan: [], faltaPorHacer: null });
        try {
          const result = await authService.register({
            email,
            password,
            accept_terms: consents.aceptaCondiciones,
            accept_privacy: consents.aceptaPrivacidad,
            // The form tells that signing up includes them.
            accept_error_reports: true,
            accept_marketing: consents.aceptaMarketing,
          });
          if (signal.aborted) return false;
          if (result.success) {
            await enterAsFarAsDone(result);
            return true;
          }
          const { casillasQueFaltan = [] } = result;
          const error =
            casillasQueFaltan.length > 0
              ? i18next.t('legal.mustAccept')
              : result.error || i18next.t('auth.errors.registerFailed');
          set({ isLoading: false, error, casillasQueFaltan });
          return false;
        } catch (error) {
          breakOff(error);
          return false;
        }
      },

      async terminarElAlta() {
        const signal = sessionSignal();
        const answer = await authService.validateToken();
        // Signed out meanwhile: the window would count as signed in, with nobody in it.
        if (signal.aborted || (!answer.valid && answer.reason === 'no-token')) return;
        if (!answer.valid) {
          logger.auth.warn('No se pudo releer el usuario al terminar el alta:', answer.reason);
        }
        await enter(answer.valid ? { user: answer.user } : {});
        logger.auth.log('Alta terminada');
      },

      async entrarConGoogle(idToken, consents) {
        const signal = await begin();
        try {
          const result = await authService.entrarConGoogle(idToken, consents);
          if (signal.aborted) return { ok: false };
          if (!result.success) {
            set({ isLoading: false });
            const { error, consentimientosQueFaltan: casillasQueFaltan } = result;
            return { ok: false, error, casillasQueFaltan };
          }
          const { user, creada, sesionesCerradas } = result;
          if (creada) {
            const faltaPorHacer = { username: true };
            set({ user, faltaPorHacer, isLoading: false, entroConGoogle: true });
            announceClosedSessions(sesionesCerradas);
          } else await enter({ user, entroConGoogle: true }, sesionesCerradas);
          return { ok: true, creada };
        } catch (error) {
          return { ok: false, error: breakOff(error) };
        }
      },

      logout: () => signOut({ isOwnWish: true }).end,

      async laSesionYaNoVale(reason) {
        // Several requests are refused at once, and during a sign-out the token ends anyway.
        if (signingOut) return signingOut.end;
        if (!get().user) return;
        logger.auth.warn('[Auth] El servidor ya no acepta el testigo: se cierra la sesión');
        const ending = signOut({ isOwnWish: false, reason });
        await ending.end;
        if (ending.isOwnWish) return;
        const isDeleted = reason === ACCOUNT_DELETED;
        set({ error: i18next.t(isDeleted ? 'auth.cuentaBorrada' : 'auth.sesionAnulada') });
      },

      async refreshOwnProfile() {
        if (!get().isAuthenticated || signingOut) return;
        const answer = await authService.validateToken();
        const { user } = get();
        if (!answer.valid) {
          logger.auth.debug('[AuthStore] No se pudo releer el perfil propio:', answer.reason);
        } else if (!user || user.id === answer.user.id) takeProfile(answer.user);
      },

      validateSession() {
        if (validation) logger.auth.log('[AuthStore] Validación ya en curso: se reutiliza');
        validation ??= validate().finally(() => {
          validation = undefined;
        });
        return validation;
      },

      async updateProfile(changes) {
        const accountId = currentAccountId();
        set({ error: null });
        const result = await authService.updateProfile(changes);
        if (!sameAccount(accountId, currentAccountId())) return false;
        if (!result.success) set({ error: result.error ?? null });
        else if (!result.user) return true;
        // The person may have chosen the next language before this answer came.
        else if (changes.preferredLanguage) set({ user: result.user });
        else takeProfile(result.user);
        return result.success;
      },

      checkUsername: (name) => authService.checkUsername(name),
      setUser(user) {
        authService.noteProfileChange();
        set({ user, isAuthenticated: user !== null });
      },
      clearError: () => set({ error: null }),
      setHasHydrated(hasHydrated) {
        set({ _hasHydrated: hasHydrated });
        logger.auth.log('[AuthStore] _hasHydrated:', hasHydrated);
      },
    }),
    {
      name: STORED_AS,
      storage: createJSONStorage(() => DesktopStorage),
      partialize(state) {
        // Written at each change: who quits during a sign-out must not be back at the next start.
        const { user, isAuthenticated, entroConGoogle } = signingOut ? SIGNED_OUT : state;
        return { user, isAuthenticated, entroConGoogle };
      },
      skipHydration: true,
      onRehydrateStorage: (state) => (_restored, error) => {
        if (error) logger.auth.error('❌ [AuthStore] Error en hidratación:', error);
        else logger.auth.log('🔄 [AuthStore] Hidratación completada');
        state.setHasHydrated(true);
      },
    },
  ),
);

const { getState: get, setState: set } = AuthStore;

export function currentAccountId(): string | null {
  return get().user?.id || null;
}

/**
 * Whoever writes into a store after a wait reads the account before it and compares: what was asked
 * for one account must not land with the next.
 */
export function sameAccount(a: string | null | undefined, b: string | null | undefined): boolean {
  return (a ?? null) === (b ?? null);
}

/** The only sign-in, or sign-up, from now on. */
async function begin(): Promise<AbortSignal> {
  // Its last steps would take the new session with them.
  await signingOut?.end;
  set({ isLoading: true, error: null });
  return renewSessionSignal();
}

/** An account may turn out to be complete also at a sign-up, when that is repeated. */
async function enterAsFarAsDone(entry: LoggedIn): Promise<void> {
  const { user, faltaPorHacer, sesionesCerradas } = entry;
  if (isSignUpComplete(faltaPorHacer)) {
    await enter({ user, entroConGoogle: false }, sesionesCerradas);
    logger.auth.log('✅ Login exitoso - isAuthenticated:', get().isAuthenticated);
  } else {
    set({ user, faltaPorHacer, isLoading: false, entroConGoogle: false });
    announceClosedSessions(sesionesCerradas);
    logger.auth.log('Alta a medias. Falta:', faltaPorHacer);
  }
}

/** The last step of every way in. */
async function enter(state: Partial<AuthState>, closedSessions?: unknown): Promise<void> {
  isSessionKnown = true;
  if (state.user && get().isAuthenticated) leaveOtherAccount(state.user);
  set({ ...state, isAuthenticated: true, faltaPorHacer: null, isLoading: false });
  const { user } = get();
  // The settings of the person before are gone, the language of the screens among them.
  if (user && getUserLanguage() === null) await changeAppLanguage(user.preferredLanguage);
  announceClosedSessions(closedSessions);
  await goOnline();
}

function breakOff(error: unknown): string {
  logger.auth.error('Fallo inesperado en la autenticación:', error);
  const text = i18next.t('auth.errors.connection');
  set({ isLoading: false, error: text });
  return text;
}

/** One at a time; that the person wants it counts also when the service was first. */
function signOut(why: Omit<Ending, 'accountId'>): Ending & { end: Promise<void> } {
  if (signingOut) signingOut.isOwnWish ||= why.isOwnWish;
  else {
    const ending = { ...why, accountId: currentAccountId(), end: Promise.resolve() };
    signingOut = ending;
    ending.end = endSession(ending).finally(() => {
      signingOut = undefined;
    });
  }
  return signingOut;
}

async function endSession(ending: Ending): Promise<void> {
  renewSessionSignal();
  void DesktopStorage.removeItem(STORED_AS, { isSignOut: ending.isOwnWish });
  set({ isLoading: true });
  await runSignOutSteps(ending);
  isSessionKnown = false;
  set(SIGNED_OUT);
  await DesktopStorage.removeItem(STORED_AS, { isSignOut: ending.isOwnWish });
  logger.auth.log('Sesión cerrada');
}

async function validate(): Promise<boolean> {
  await waitUntil(() => get()._hasHydrated, LONGEST_WAIT_FOR_HYDRATION_MS);
  const { isAuthenticated } = get();
  logger.auth.log('[AuthStore] validateSession - isAuthenticated:', isAuthenticated);
  if (!isAuthenticated) return false;
  if (!isSessionKnown) set({ isLoading: true });
  const answer = await authService.validateToken(LONGEST_LOOK_MS);
  if (signingOut) {
    // Most often this very refusal began it.
    await signingOut.end;
    return false;
  }
  if (answer.valid) {
    isSessionKnown = true;
    takeTokenOwner(answer.user);
    if (!callSocketService.isConnected()) await goOnline();
    return true;
  }
  if (answer.reason === 'no-answer') {
    // The token may well be good, and the messages lie on this computer.
    isSessionKnown = true;
    set({ isLoading: false });
    callSocketService.on('connect', validateOnceConnected);
    void goOnline();
    return true;
  }
  isSessionKnown = false;
  set({ user: null, isAuthenticated: false, isLoading: false });
  return false;
}

function validateOnceConnected(): void {
  callSocketService.off('connect', validateOnceConnected);
  void get().validateSession();
}

/** Token and record are stored apart, so they can belong to two accounts. The token wins. */
function takeTokenOwner(owner: UserRecord): void {
  leaveOtherAccount(owner);
  takeProfile(owner);
  set({ isLoading: false });
}

/** Another device may have changed the language: screens that spoke the profile's go on doing so. */
function takeProfile(user: UserRecord): void {
  const known = parseLanguageCode(get().user?.preferredLanguage);
  set({ user });
  const language = parseLanguageCode(user.preferredLanguage);
  if (language && language !== known && known === currentUiLanguage()) {
    void changeAppLanguage(language);
  }
}

/** Clears the window of what belongs to somebody else than its next person. */
function leaveOtherAccount(owner: UserRecord): void {
  const { user } = get();
  if (!user || user.id === owner.id) return;
  logger.auth.warn(
    `[AuthStore] El testigo es de ${owner.id} y lo guardado era de ${user.id}: se limpia`,
  );
  window.dispatchEvent(new Event('auth:otra-cuenta'));
}

async function goOnline(): Promise<void> {
  // One that comes up later announces it by itself. Announcing would connect once more, even when
  // the connection ended because the person signs out.
  if (await callSocketService.connect()) void announceOnline();
}

async function announceOnline(): Promise<void> {
  try {
    await callSocketService.setUserOnline();
  } catch (error) {
    logger.auth.warn('No se pudo anunciar que estás en línea:', error);
  }
}
