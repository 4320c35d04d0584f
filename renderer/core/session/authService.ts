import i18next from 'i18next';
import {
  RUTA_DE_RECUPERAR_CONTRASENA,
  RUTA_DE_REENVIAR_VERIFICACION,
  USER_DATA_KEY,
} from '../constants';
import { parseStoredJson } from '../helpers';
import { currentUiLanguage } from '../language';
import { logger } from '../log';
import {
  type ApiResult,
  answerFields,
  apiClient,
  asRecord,
  hasAnswer,
  parseLanguageCode,
  refusalWords,
  wish,
} from '../net';
import {
  clearUserData,
  getUserLanguage,
  keepAutoTranslate,
  LANGUAGE_KEY,
  storage,
  takeUpAutoTranslate,
} from '../storage';
import { getDeviceId, getDeviceName } from './device';
import { isTooManyRequests, retryAfterSeconds } from './rateLimit';
import { sessionSignal } from './sessionSignal';
import {
  type ConsentName,
  type Consents,
  isConsentRequired,
  isSignUpComplete,
  missingConsents,
  type SignUpNeeds,
} from './signUpSteps';
import { getAuthToken, setAuthToken } from './tokenSlot';
import { TokenStore } from './tokenStore';
import { toUserRecord, type UserRecord } from './userRecord';

export interface Credentials {
  email: string;
  password: string;
}

interface Registration extends Credentials {
  accept_terms: boolean;
  accept_privacy: boolean;
  accept_error_reports: boolean;
  accept_marketing: boolean;
}

export interface ProfileChanges {
  preferredLanguage?: string;
  voiceGender?: string;
  displayName?: string;
}

interface Refused {
  success: false;
  /** A code of the service or a text for the person. */
  error?: string;
}

interface Accepted {
  success: true;
  user: UserRecord;
}

interface SignedIn extends Accepted {
  /** Sessions that the service closed for this one, as it tells them. */
  sesionesCerradas?: unknown;
}

export interface LoggedIn extends SignedIn {
  faltaPorHacer?: SignUpNeeds;
}

type LoginResult = LoggedIn | Refused;

type RegisterResult = LoginResult & { casillasQueFaltan?: ConsentName[] };

type GoogleResult = ((SignedIn & { creada: boolean }) | Refused) & {
  consentimientosQueFaltan?: ConsentName[];
};

type Validation =
  | { valid: true; user: UserRecord; crudo: Record<string, unknown> }
  | {
      valid: false;
      /** Without an answer nothing is known about the session: it goes on. */
      reason: 'no-token' | 'refused' | 'no-answer';
    };

/** Requests that come before there is a session; their 401 says nothing about one. */
const WITHOUT_SESSION = { requireAuth: false, on401: 'resource' } as const;
/** The person looks at a splash until these are answered or given up, so there is one try. */
const WAITED_FOR = { timeout: 8_000, retry: false } as const;
/** Here they look at a button that turns. */
const PRESSED = { timeout: 15_000, retry: false } as const;
const SIGNING_IN = { ...WITHOUT_SESSION, ...PRESSED } as const;

const FAILURES = {
  entrar: 'auth.errors.loginFailed',
  registrarse: 'auth.errors.registerFailed',
} as const;

/** What came too late: the window is somebody else's, or nobody's. */
const TOO_LATE: Refused = { success: false };

/** The account at the service, and what a session leaves on this computer. */
class AuthService {
  /** The address of a sign-up without an answer: the account may have been made all the same. */
  private unansweredSignUp: string | undefined;
  /** Raised by each change of the profile. */
  private profileVersion = 0;

  async login({ email, password }: Credentials): Promise<LoginResult> {
    const signal = sessionSignal();
    logger.auth.log('Iniciando sesión...');
    const body = { email, password, ...(await thisDevice()) };
    const answer = await apiClient.post('/auth/login', body, SIGNING_IN);
    if (signal.aborted) return TOO_LATE;
    if (!answer.success || !answer.data) return this.refusal(answer, 'entrar');
    return this.accept(answer.data, { limpiarLoAnterior: true });
  }

  async register(fields: Registration): Promise<RegisterResult> {
    const signal = sessionSignal();
    logger.auth.log('Creando la cuenta...');
    const body = { ...fields, ...(await thisDevice()) };
    const answer = await apiClient.post('/auth/register', body, SIGNING_IN);
    if (signal.aborted) return TOO_LATE;
    const { email, password } = fields;
    if (isEmailTaken(answer) && email === this.unansweredSignUp) {
      const login = await this.login({ email, password });
      if (login.success) return login;
    }
    this.unansweredSignUp = isUnanswered(answer) ? email : undefined;
    if (answer.success && answer.data) {
      const entry = this.accept(answer.data, { limpiarLoAnterior: false });
      // Nobody has confirmed the address yet, whether the service tells so or not.
      return { ...entry, faltaPorHacer: entry.faltaPorHacer ?? { email_verification: true } };
    }
    if (wantsConsents(answer)) {
      logger.auth.warn('Registro sin las casillas legales:', answer.data);
      return {
        success: false,
        error: answer.error,
        casillasQueFaltan: missingConsents(answer.data),
      };
    }
    return this.refusal(answer, 'registrarse');
  }

  async entrarConGoogle(idToken: string, consents?: Consents): Promise<GoogleResult> {
    const signal = sessionSignal();
    logger.auth.log('Entrando con Google...');
    const answer = await apiClient.post(
      '/auth/google',
      {
        id_token: idToken,
        lang: parseLanguageCode(currentUiLanguage()) ?? 'es',
        ...(await thisDevice()),
        ...(consents && {
          accept_terms: consents.aceptaCondiciones,
          accept_privacy: consents.aceptaPrivacidad,
          accept_error_reports: true,
        }),
      },
      SIGNING_IN,
    );
    if (signal.aborted) return TOO_LATE;
    const body = asRecord(answer.data);
    if (!answer.success) {
      if (wantsConsents(answer)) return consentsRequired(missingConsents(body));
      logger.auth.error('Google: el servicio no aceptó la entrada:', answer.error);
      return { success: false, error: answer.error };
    }
    const payload = answerFields(body);
    const missing = [...new Set([...missingConsents(payload), ...missingConsents(body)])];
    const { token } = payload;
    if (typeof token !== 'string' || !token) {
      if (missing.length > 0) return consentsRequired(missing);
      logger.auth.error('Google: respuesta de éxito sin token');
      return { success: false, error: 'sin_token' };
    }
    // The token is only kept together with the person whose it is.
    const headers = { Authorization: `Bearer ${token}` };
    const validation = await apiClient.post('/auth/validate-token', {}, { ...SIGNING_IN, headers });
    if (signal.aborted) return TOO_LATE;
    const user = asRecord(asRecord(validation.data).user);
    if (!validation.success || !user.id) {
      logger.auth.error('Google: no se pudo leer el usuario:', validation.error);
      return { success: false, error: 'sin_usuario' };
    }
    const creada = payload.created === true || !toUserRecord(user).voiceGender;
    this.clearLocalData({ keepsLanguage: creada });
    TokenStore.save(token);
    return {
      success: true,
      user: this.keepUser(user),
      creada,
      sesionesCerradas: payload.closed_sessions,
      consentimientosQueFaltan: missing,
    };
  }

  async ponerElNombreDeUsuario(name: string) {
    const signal = sessionSignal();
    const answer = await apiClient.post('/auth/username', { username: name.trim() }, PRESSED);
    if (signal.aborted) return { ...TOO_LATE, yaEstaCogido: false } as const;
    const { error, token } = asRecord(answer.data);
    if (!answer.success) {
      const yaEstaCogido = answer.status === 409 || error === 'USERNAME_TAKEN';
      if (!yaEstaCogido) logger.auth.error('No se pudo poner el nombre:', answer.error);
      return { success: false, yaEstaCogido, error: answer.error } as const;
    }
    // The name is written into the token, so the old one is of no more use.
    if (typeof token === 'string' && token) TokenStore.save(token);
    else logger.auth.warn('El servidor no devolvió testigo nuevo al poner el nombre');
    return { success: true } as const;
  }

  async reenviarLaVerificacion(email?: string) {
    const body = email === undefined ? {} : { email: email.trim() };
    const answer = await apiClient.post(RUTA_DE_REENVIAR_VERIFICACION, body, PRESSED);
    const { error, already_verified } = asRecord(answer.data);
    if (answer.success) {
      return {
        success: true,
        ...(already_verified === true && { yaEstaVerificada: true }),
      } as const;
    }
    const correoOcupado = isEmailTaken(answer);
    const dominioNoValido = error === 'BAD_EMAIL_DOMAIN';
    if (!correoOcupado && !dominioNoValido) {
      logger.auth.error('No se pudo reenviar la verificación:', answer.error);
    }
    return { success: false, correoOcupado, dominioNoValido, error: answer.error } as const;
  }

  /** Never tells whether the address has an account: any answer counts as asked. */
  async pedirRecuperarLaContrasena(email: string): Promise<{ preguntado: boolean }> {
    const answer = await apiClient.post(
      RUTA_DE_RECUPERAR_CONTRASENA,
      { email: email.trim() },
      SIGNING_IN,
    );
    const preguntado = answer.status > 0 && answer.status < 500;
    if (!preguntado) logger.auth.error('No se pudo pedir la recuperación:', answer.error);
    return { preguntado };
  }

  /** Asks the service whose the token is, for so many milliseconds. */
  async validateToken(timeout: number = WAITED_FOR.timeout): Promise<Validation> {
    const token = getAuthToken();
    if (!token) return { valid: false, reason: 'no-token' };
    const signal = sessionSignal();
    const { profileVersion } = this;
    const answer = await apiClient.post('/auth/validate-token', {}, { ...WAITED_FOR, timeout });
    // Somebody may have signed out or in during the wait, or changed their profile.
    const isStillTrue = getAuthToken() === token && profileVersion === this.profileVersion;
    if (!isStillTrue) return this.validateToken(timeout);
    if (signal.aborted) return { valid: false, reason: 'no-token' };
    if (answer.status === 401 || answer.status === 403) return { valid: false, reason: 'refused' };
    const crudo = asRecord(asRecord(answer.data).user);
    if (!answer.success || !crudo.id) return { valid: false, reason: 'no-answer' };
    return { valid: true, user: this.keepUser(crudo), crudo };
  }

  /** Without a user when the person has chosen anew meanwhile, whose answer counts. */
  async updateProfile(
    changes: ProfileChanges,
  ): Promise<{ success: true; user?: UserRecord } | Refused> {
    const body = {
      preferred_language: changes.preferredLanguage,
      voice_gender: changes.voiceGender,
      display_name: changes.displayName,
    };
    if (Object.values(body).every((value) => value === undefined)) {
      logger.auth.warn('No hay nada que cambiar en el perfil');
      return { success: false, error: 'sin_cambios' };
    }
    const signal = sessionSignal();
    const answer = await wish(`my ${Object.keys(changes)}`, (options) =>
      apiClient.patch('/users/profile', body, options),
    );
    // After a sign-out during the wait, nothing of the person may come back.
    if (signal.aborted) return TOO_LATE;
    if (!answer) return { success: true };
    const { user } = asRecord(answer.data);
    if (!answer.success || !user) return { success: false, error: answer.error };
    this.noteProfileChange();
    return { success: true, user: this.keepUser(user) };
  }

  /** Answers to what was asked about the profile before this are out of date. */
  noteProfileChange(): void {
    this.profileVersion += 1;
  }

  async checkUsername(name: string): Promise<{ available: boolean }> {
    const path = `/auth/check-username/${encodeURIComponent(name)}`;
    const answer = await apiClient.get(path, WITHOUT_SESSION);
    return { available: answer.success && asRecord(answer.data).available === true };
  }

  /** Whatever the service says, nothing of the person's session stays on this computer. */
  async logout({ isOwnWish }: { isOwnWish: boolean }): Promise<void> {
    logger.auth.log('Cerrando sesión...');
    // A token that is refused here has already been refused: that must not sign out once more.
    const options = { ...WAITED_FOR, on401: 'resource' } as const;
    await apiClient.post('/auth/logout', { device_id: getDeviceId() }, options);
    this.clearLocalData({ keepsLanguage: true, isSignOut: isOwnWish });
    logger.auth.log('Sesión cerrada');
  }

  /** Leaves the window its token, without which the service can't be told of the sign-out. */
  forgetStoredSession({ isOwnWish }: { isOwnWish: boolean }): void {
    const token = getAuthToken();
    this.clearLocalData({ keepsLanguage: true, isSignOut: isOwnWish });
    setAuthToken(token);
  }

  getCurrentUser(): UserRecord | null {
    return parseStoredJson(storage.getItem(USER_DATA_KEY)) as UserRecord | null;
  }

  isAuthenticated(): boolean {
    return getAuthToken() !== null;
  }

  validateEmail(text: string): boolean {
    return /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);
  }

  validateUsername(name: string): { isValid: boolean; message?: string } {
    const refuse = (message: string) => ({ isValid: false, message });
    if (name.length < 3) return refuse(i18next.t('auth.errors.usernameTooShort', { min: 3 }));
    if (name.length > 20) return refuse(i18next.t('auth.errors.usernameTooLong', { max: 20 }));
    if (/[^A-Za-z0-9_]/.test(name)) return refuse(i18next.t('auth.errors.usernameInvalidChars'));
    return { isValid: true };
  }

  /** The screens outside a session go on in the language of the last one, and a session brings its own. */
  clearLocalData({ keepsLanguage = false, isSignOut = false } = {}): void {
    logger.auth.log('Limpiando los datos locales...');
    const language = getUserLanguage();
    const leaving = this.getCurrentUser();
    if (leaving) keepAutoTranslate(leaving.id);
    TokenStore.clear({ isSignOut });
    clearUserData();
    storage.removeItem(USER_DATA_KEY);
    if (keepsLanguage && language) storage.setItem(LANGUAGE_KEY, language);
    logger.auth.log('✅ Datos locales limpiados');
  }

  /** Throws, with a text for the person, when the answer brings no token. */
  guardarLaSesion(answer: unknown, { limpiarLoAnterior }: { limpiarLoAnterior: boolean }) {
    const { token, user } = asRecord(answer);
    const { needs } = asRecord(user);
    if (typeof token !== 'string' || !token) {
      logger.auth.error('La respuesta de autenticación no trae token: no se guarda la sesión');
      throw new Error(i18next.t('auth.errors.loginFailed'));
    }
    if (limpiarLoAnterior) this.clearLocalData({ keepsLanguage: !isSignUpComplete(needs) });
    TokenStore.save(token);
    return this.keepUser(user);
  }

  private accept(body: unknown, options: { limpiarLoAnterior: boolean }): LoggedIn {
    const user = this.guardarLaSesion(body, options);
    const { closed_sessions: sesionesCerradas, user: crudo } = asRecord(body);
    const { needs } = asRecord(crudo);
    const faltaPorHacer = needs ? asRecord(needs) : undefined;
    return { success: true, user, faltaPorHacer, sesionesCerradas };
  }

  private refusal(answer: ApiResult, deed: keyof typeof FAILURES): Refused {
    const { status, data, error } = answer;
    if (!isTooManyRequests(status)) {
      logger.auth.error(`No se pudo ${deed}:`, error);
      if (isUnanswered(answer))
        return { success: false, error: i18next.t('auth.errors.connection') };
      return { success: false, error: refusalWords(data) ?? i18next.t(FAILURES[deed]) };
    }
    const seconds = retryAfterSeconds(data);
    logger.auth.warn(`Freno de intentos al ${deed}: ${seconds}s`);
    return { success: false, error: i18next.t('auth.errors.tooManyAttempts', { seconds }) };
  }

  private keepUser(crudo: unknown): UserRecord {
    const user = toUserRecord(crudo);
    storage.setObject(USER_DATA_KEY, user);
    takeUpAutoTranslate(user.id);
    return user;
  }
}

export const authService = new AuthService();

async function thisDevice() {
  return { deviceId: getDeviceId(), deviceName: (await getDeviceName()) ?? undefined };
}

/** An error of the service, or of something on the way to it, tells nothing about what was asked. */
function isUnanswered(answer: ApiResult): boolean {
  return !hasAnswer(answer) || answer.status >= 500;
}

function isEmailTaken({ status, data }: ApiResult): boolean {
  return status === 409 || asRecord(data).error === 'EMAIL_TAKEN';
}

function wantsConsents({ data, error }: ApiResult): boolean {
  return isConsentRequired(data) || error === 'CONSENT_REQUIRED';
}

function consentsRequired(missing: ConsentName[]): GoogleResult {
  logger.auth.log('Google: faltan consentimientos:', missing);
  return {
    success: false,
    error: 'CONSENT_REQUIRED',
    consentimientosQueFaltan: missing.length > 0 ? missing : ['terms', 'privacy'],
  };
}
