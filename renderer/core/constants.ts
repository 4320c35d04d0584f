import { type RuntimeSettings, SETTINGS_META_NAME } from '../../bridge';

/** For a page that nobody told where its service is, as in tests: addresses that lead nowhere. */
const NOWHERE: RuntimeSettings = {
  version: '0.0.0',
  apiOrigin: 'https://api.invalid',
  identityProvider: {
    clientId: '',
    clientSecret: '',
    authorizationEndpoint: 'https://identity.invalid/authorize',
    tokenEndpoint: 'https://identity.invalid/token',
  },
  sites: {
    meetings: 'https://meet.invalid',
    product: 'https://www.invalid',
    download: 'https://www.invalid/download',
    maps: 'https://maps.invalid',
  },
  allowListedAccounts: [],
};

const settings = readSettings();
const service = new URL(settings.apiOrigin);

export const VERSION = settings.version;

export const API_HTTP = `${service.protocol}//`;
/** With the port, when the address names one. */
export const API_HOST = service.host;
export const API_BASE = '/api';
export const API_URL = API_HTTP + API_HOST + API_BASE;
/** What the service offers to this version. */
export const API_CONFIGURATION = `${API_HTTP}${API_HOST}/get-config-mobile?version=${VERSION}`;
export const API_FILES_UPLOAD = '/files/upload';
export const API_FILES_DOWNLOAD = '/files/download';
export const RUTA_DE_RECUPERAR_CONTRASENA = '/auth/recover-password';
export const RUTA_DE_REENVIAR_VERIFICACION = '/auth/resend-verification';
export const UPLOAD_TIMEOUT_MS = 60_000;
export const SYNC_TIMEOUT_MS = 60_000;

export const API_HTTP_SOCKET = API_HTTP;
export const API_HOST_SOCKET = API_HOST;
export const SOCKET_URL = API_HTTP_SOCKET + API_HOST_SOCKET;
/** In milliseconds, like the delays below. */
export const SOCKET_TIMEOUT = 10_000;
export const SOCKET_RECONNECT_DELAY = 1_000;
export const SOCKET_RECONNECT_DELAY_MAX = 5_000;

/** Names the session token, which is kept in memory and never in the local storage. */
export const AUTH_TOKEN_KEY = '@auth_token';
export const USER_DATA_KEY = '@user_data';

export const GOOGLE_CLIENT_ID = settings.identityProvider.clientId;
export const GOOGLE_CLIENT_SECRET = settings.identityProvider.clientSecret;
export const GOOGLE_AUTH_ENDPOINT = settings.identityProvider.authorizationEndpoint;
export const GOOGLE_TOKEN_ENDPOINT = settings.identityProvider.tokenEndpoint;

export const PLANES_WEB_BASE = settings.sites.product;
export const MEETINGS_WEB_BASE = settings.sites.meetings;
export const MEETINGS_DOWNLOAD_URL = settings.sites.download;
export const MAPS_WEB_BASE = settings.sites.maps;
export const ALLOW_LISTED_ACCOUNTS: ReadonlySet<string> = new Set(settings.allowListedAccounts);
export const MEETINGS_DEEPLINK_SCHEME = 'tavio';
/** Meetings are kept by the service: there is no other `MeetingsAdapter`. */
export const MEETINGS_MOCK = false;
export const MEETING_DEFAULT_DURATION_MINUTES = 60;
export const MEETING_JOIN_GRACE_MS = 15 * 60_000;
export const MEETING_MAX_DAYS_AHEAD = 365;

/** How every media room captures the microphone. */
export const AUDIO_CONFIG = {
  echoCancellation: true,
  noiseSuppression: true,
  autoGainControl: true,
};
/**
 * In milliseconds, by the number of tries before this one. A room keeps a place for 20 s: after a gap
 * of ten there has to be time for more than one try.
 */
export const LIVEKIT_RECONNECT_DELAYS = [300, 1_000, 2_000, 3_000, 4_000];
/** In milliseconds, once the table is used up. */
export const LIVEKIT_MAX_RECONNECT_DELAY = 5_000;
/** In milliseconds. */
export const TRANSLATION_BOT_TIMEOUT = 30_000;
export const VOICE_FINGERPRINT_ENABLED = true;

export interface Language {
  code: string;
  /** In the language itself. */
  name: string;
}

/** The languages that people choose from, in the order of the pickers. */
export const ALL_LANGUAGES: readonly Language[] = [
  { code: 'es', name: 'Español' },
  { code: 'en', name: 'English' },
  { code: 'fr', name: 'Français' },
  { code: 'de', name: 'Deutsch' },
  { code: 'it', name: 'Italiano' },
  { code: 'pt', name: 'Português' },
  { code: 'ru', name: 'Русский' },
  { code: 'zh', name: '中文' },
  { code: 'ja', name: '日本語' },
  { code: 'ar', name: 'العربية' },
  { code: 'ko', name: '한국어' },
  { code: 'pl', name: 'Polski' },
  { code: 'uk', name: 'Українська' },
];

/** Always an entry that can be shown: an unknown code is its own name. */
export function getLanguageByCode(code: string): Language {
  return getLanguageByCodeFromList(code, ALL_LANGUAGES) ?? { code, name: code };
}

export function getLanguageByCodeFromList(
  code: string,
  list: readonly Language[],
): Language | undefined {
  return list.find((language) => language.code === code);
}

function readSettings(): RuntimeSettings {
  const selector = `meta[name="${SETTINGS_META_NAME}"]`;
  const written = globalThis.document?.querySelector<HTMLMetaElement>(selector)?.content;
  return written ? JSON.parse(written) : NOWHERE;
}
