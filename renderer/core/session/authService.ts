import i18next from 'i18next';
import {
  RUTA_DE_RECUPERAR_CONTRASENA,
  RUTA_DE_REENVIAR_VERIFICACION,
  USER_DATA_KEY,
} from '../constants';
import { desktopApi, hasDesktop } from '../desktop';
import { parseStoredJson } from '../helpers';
import { currentUiLanguage } from '../language';
import { logger } from '../log';
import { type ApiResult, apiClient, asRecord, hasAnswer, parseLanguageCode } from '../net';
import { clearUserData, storage } from '../storage';
import { announceClosedSessions } from './closedSessions';
import { getDeviceId, getDeviceName } from './device';
import { isTooManyRequests, retryAfterSeconds } from './rateLimit';
import {
  type ConsentName,
  type Consents,
  isConsentRequired,
  missingConsents,
  type SignUpNeeds,
} from './signUpSteps';
import { getAuthToken } from './tokenSlot';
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

type LoginResult = { success: true; user: UserRecord; faltaPorHacer?: SignUpNeeds } | Refused;

type RegisterResult = LoginResult & { casillasQueFaltan?: ConsentName[] };

type GoogleResult = ({ success: true; user: UserRecord; creada: boolean } | Refused) & {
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

/** The account at the service, and what a session leaves on this computer. Keeps no state itself. */
class AuthService {
  async login({ email, password }: Credentials): Promise<LoginResult> {
    logger.auth.log('Iniciando sesión...');
    const body = { email, password, ...(await thisDevice()) };
    const answer = await apiClient.post('/auth/login', body, WITHOUT_SESSION);
    if (!answer.success || !answer.data) return this.refusal(answer, 'entrar');
    return this.accept(answer.data, { limpiarLoAnterior: true });
  }

  async register(fields: Registration): Promise<RegisterResult> {
    logger.auth.log('Creando la cuenta...');
    const body = { ...fields, ...(await thisDevice()) };
    const answer = await apiClient.post('/auth/register', body, WITHOUT_SESSION);
    if (answer.success && answer.data) {
      return this.accept(answer.data, { limpiarLoAnterior: false });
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
      WITHOUT_SESSION,
    );
    const body = asRecord(answer.data);
    if (!answer.success) {
      if (wantsConsents(answer)) return consentsRequired(missingConsents(body));
      logger.auth.error('Google: el servicio no aceptó la entrada:', answer.error);
      return { success: false, error: answer.error };
    }
    const payload = body.data ? asRecord(body.data) : body;
    const missing = [...new Set([...missingConsents(payload), ...missingConsents(body)])];
    const { token } = payload;
    if (typeof token !== 'string' || !token) {
      if (missing.length > 0) return consentsRequired(missing);
      logger.auth.error('Google: respuesta de éxito sin token');
      return { success: false, error: 'sin_token' };
    }
    this.clearLocalData();
    TokenStore.save(token);
    announceClosedSessions(payload.closed_sessions);
    const validation = await this.validateToken();
    if (!validation.valid) {
      logger.auth.error('Google: no se pudo leer el usuario:', validation.reason);
      this.clearLocalData();
      return { success: false, error: 'sin_usuario' };
    }
    return {
      success: true,
      user: validation.user,
      creada: payload.created === true,
      consentimientosQueFaltan: missing,
    };
  }

  async ponerElNombreDeUsuario(name: string) {
    const answer = await apiClient.post('/auth/username', { username: name.trim() });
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
    const answer = await apiClient.post(RUTA_DE_REENVIAR_VERIFICACION, body, { retry: false });
    const { error, already_verified } = asRecord(answer.data);
    if (answer.success) {
      return {
        success: true,
        ...(already_verified === true && { yaEstaVerificada: true }),
      } as const;
    }
    const correoOcupado = answer.status === 409 || error === 'EMAIL_TAKEN';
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
      { ...WITHOUT_SESSION, retry: false },
    );
    const preguntado = answer.status > 0 && answer.status < 500;
    if (!preguntado) logger.auth.error('No se pudo pedir la recuperación:', answer.error);
    return { preguntado };
  }

  /** Asks the service whose the token is, for so many milliseconds. */
  async validateToken(timeout: number = WAITED_FOR.timeout): Promise<Validation> {
    const token = getAuthToken();
    if (!token) return { valid: false, reason: 'no-token' };
    const answer = await apiClient.post('/auth/validate-token', {}, { ...WAITED_FOR, timeout });
    // Somebody may have signed out or in during the wait: the answer is not about them.
    if (getAuthToken() !== token) return this.validateToken(timeout);
    if (answer.status === 401 || answer.status === 403) return { valid: false, reason: 'refused' };
    const crudo = asRecord(asRecord(answer.data).user);
    if (!answer.success || !crudo.id) return { valid: false, reason: 'no-answer' };
    return { valid: true, user: this.keepUser(crudo), crudo };
  }

  async updateProfile(changes: ProfileChanges): Promise<LoginResult> {
    const body = {
      preferred_language: changes.preferredLanguage,
      voice_gender: changes.voiceGender,
      display_name: changes.displayName,
    };
    if (Object.values(body).every((value) => value === undefined)) {
      logger.auth.warn('No hay nada que cambiar en el perfil');
      return { success: false, error: 'sin_cambios' };
    }
    const answer = await apiClient.patch('/users/profile', body);
    const { user } = asRecord(answer.data);
    // After a sign-out during the wait, nothing of the person may come back.
    const isStillHere = this.getCurrentUser()?.id === toUserRecord(user).id;
    if (!answer.success || !isStillHere) return { success: false, error: answer.error };
    return { success: true, user: this.keepUser(user) };
  }

  async checkUsername(name: string): Promise<{ available: boolean }> {
    const path = `/auth/check-username/${encodeURIComponent(name)}`;
    const answer = await apiClient.get(path, WITHOUT_SESSION);
    return { available: answer.success && asRecord(answer.data).available === true };
  }

  /** Whatever the service says, nothing of the person's session stays on this computer. */
  async logout(): Promise<void> {
    logger.auth.log('Cerrando sesión...');
    const id = this.getCurrentUser()?.id;
    // A token that is refused here has already been refused: that must not sign out once more.
    const options = { ...WAITED_FOR, on401: 'resource' } as const;
    await apiClient.post('/auth/logout', { device_id: getDeviceId() }, options);
    this.clearLocalData();
    if (id) deleteFilesOf(id);
    logger.auth.log('Sesión cerrada');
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

  clearLocalData(): void {
    logger.auth.log('Limpiando los datos locales...');
    TokenStore.clear();
    clearUserData();
    storage.removeItem(USER_DATA_KEY);
    logger.auth.log('✅ Datos locales limpiados');
  }

  /** Throws, with a text for the person, when the answer brings no token. */
  guardarLaSesion(answer: unknown, { limpiarLoAnterior }: { limpiarLoAnterior: boolean }) {
    const { token, user } = asRecord(answer);
    if (typeof token !== 'string' || !token) {
      logger.auth.error('La respuesta de autenticación no trae token: no se guarda la sesión');
      throw new Error(i18next.t('auth.errors.loginFailed'));
    }
    if (limpiarLoAnterior) this.clearLocalData();
    TokenStore.save(token);
    return this.keepUser(user);
  }

  private accept(body: unknown, options: { limpiarLoAnterior: boolean }): LoginResult {
    const user = this.guardarLaSesion(body, options);
    const { closed_sessions, user: crudo } = asRecord(body);
    announceClosedSessions(closed_sessions);
    const { needs } = asRecord(crudo);
    return { success: true, user, faltaPorHacer: needs ? asRecord(needs) : undefined };
  }

  private refusal(answer: ApiResult, deed: string): Refused {
    const { status, data, error } = answer;
    if (!isTooManyRequests(status)) {
      logger.auth.error(`No se pudo ${deed}:`, error);
      if (hasAnswer(answer)) return { success: false, error };
      // The engine's own words for it say nothing to people.
      return { success: false, error: i18next.t('auth.errors.connection') };
    }
    const seconds = retryAfterSeconds(data);
    logger.auth.warn(`Freno de intentos al ${deed}: ${seconds}s`);
    return { success: false, error: i18next.t('auth.errors.tooManyAttempts', { seconds }) };
  }

  private keepUser(crudo: unknown): UserRecord {
    const user = toUserRecord(crudo);
    storage.setObject(USER_DATA_KEY, user);
    return user;
  }
}

export const authService = new AuthService();

async function thisDevice() {
  return { deviceId: getDeviceId(), deviceName: (await getDeviceName()) ?? undefined };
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

async function deleteFilesOf(userId: string): Promise<void> {
  if (!hasDesktop()) return;
  try {
    const answer = await desktopApi.borrarLosFicherosDeLaCuenta(userId);
    if (!answer.success) throw new Error(answer.error);
    logger.auth.log('[Sesión] Ficheros de la cuenta borrados del disco');
  } catch (error) {
    logger.auth.error('[Sesión] No se pudieron borrar los ficheros:', error);
  }
}
