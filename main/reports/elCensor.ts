/** A key or parameter whose name ends in one of these holds a secret. */
const SECRET_WORDS = [
  'token',
  'jwt',
  'secret',
  'apikey',
  'api_key',
  'authorization',
  'password',
  'passwd',
  'contrasena',
  'guestpass',
  'passcode',
  'passphrase',
  'pase',
  'clave',
  'signature',
  'verifier',
].join('|');

/** Parameters of an address that open a door by themselves. */
const QUERY_NAMES = 't|token|jwt|pass|pase|clave|signature';

/** What stands in a log in place of a secret. */
const TAG = '\\[oculto:[0-9a-f]{4}\\]';

const MAY_HOLD_A_SECRET = new RegExp(`eyJ|[?&](?:${QUERY_NAMES})=|${SECRET_WORDS}`, 'i');
const SIGNED_TOKEN = /eyJ[\w-]{6,}\.[\w-]{4,}\.[\w-]{4,}/g;
const KEY = `(?:${SECRET_WORDS})(?:\\\\*["'])?\\s*[:=]\\s*`;
/** Up to its closing quote, blanks included; JSON inside of JSON has backslashes before its quotes. */
const QUOTED_VALUE = new RegExp(`(${KEY}(\\\\*["']))(.*?)(?=(?<!\\\\)\\2|$)`, 'gim');
const BARE_VALUE = new RegExp(
  `(${KEY})((?:(?:bearer|basic)\\s+)?(?:${TAG}|[^\\s"'&,;<>()[\\]{}\\\\]{4,}))`,
  'gi',
);
const QUERY_VALUE = new RegExp(`([?&](?:${QUERY_NAMES})=)([^&\\s"'<>]{8,})`, 'gi');

const SECRET_KEY = new RegExp(`(?:${SECRET_WORDS})$`, 'i');
const HARMLESS = new RegExp(`^(?:true|false|null|undefined|none|nil|${TAG})$`, 'i');

/**
 * Hides the secrets in a text that goes to the log file or into an error report. The same secret
 * always gets the same tag, so that lines can be told to speak of the same one.
 */
export function elCensor(text: string): string {
  if (!MAY_HOLD_A_SECRET.test(text)) return text;
  return text
    .replace(SIGNED_TOKEN, tagOf)
    .replace(QUOTED_VALUE, (_run, lead: string, _quote, value: string) => lead + hide(value))
    .replace(BARE_VALUE, (_run, lead: string, value: string) => lead + hide(value))
    .replace(QUERY_VALUE, (_run, lead: string, value: string) => lead + hide(value));
}

/** The same for a text that a record holds under a key, whose name may tell that it is a secret. */
export function elCensorDeCampo(key: string, text: string): string {
  const censored = elCensor(text);
  return SECRET_KEY.test(key) ? hide(censored) : censored;
}

function hide(value: string): string {
  const scheme = /^(?:bearer|basic)\s+(?=.)/i.exec(value)?.[0] ?? '';
  const secret = value.slice(scheme.length);
  return secret.length < 4 || HARMLESS.test(secret) ? value : scheme + tagOf(secret);
}

/** FNV-1a of the UTF-16 code units, cut to 16 bits: enough to compare, too little to guess back. */
function tagOf(secret: string): string {
  let hash = 2166136261;
  for (let index = 0; index < secret.length; index++) {
    hash = Math.imul(hash ^ secret.charCodeAt(index), 16777619);
  }
  return `[oculto:${(hash >>> 16).toString(16).padStart(4, '0')}]`;
}
