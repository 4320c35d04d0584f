import { logger } from '../../core/log';

const TRANSLATORS = ['translator_', 'translation-bot'];
const MEDIA_GATEWAY = 'ingest_';
const LISTENERS = ['audio-subscriber', 'audio_subscriber', 'audiosubscriber'];
/** They play a ringing tone, or spoken notices. */
const PLAYERS = ['tavio_ringback_', 'tavio_notice_'];

/** Publishes what one person says in the languages of the listeners. */
export function isTranslatorBot(identity: string): boolean {
  return startsWithAny(identity, TRANSLATORS);
}

/** Anybody in a room who isn't a person: never shown, counted or asked for a language. */
export function isServiceParticipant(identity: string): boolean {
  return (
    startsWithAny(identity, [...TRANSLATORS, MEDIA_GATEWAY, ...PLAYERS]) ||
    LISTENERS.some((form) => identity.toLowerCase().includes(form))
  );
}

function hasTrustedServicePrefix(identity: string): boolean {
  return startsWithAny(identity, [...TRANSLATORS, MEDIA_GATEWAY, ...LISTENERS]);
}

export function hasTranslatorBot(identities: readonly string[]): boolean {
  return identities.some(isTranslatorBot);
}

/** Ends with the language into which it translates: "translator_x_es". */
export function isTranslatorTrack(trackName: string): boolean {
  return trackName.startsWith('translator_');
}

/** Whom a translator bot translates; empty for everybody else. */
export function botSourceIdentity(identity: string): string {
  if (!isTranslatorBot(identity)) return '';
  const mark = identity.includes('#') ? '#' : '_';
  const at = identity.indexOf(mark);
  return at < 0 ? '' : identity.slice(at + 1);
}

/**
 * Whether a notice may be believed: people in the room can send packets, too. The service itself sends
 * without an identity.
 */
export function isTrustedServiceSender(identity?: string): boolean {
  if (!identity || hasTrustedServicePrefix(identity)) return true;
  logger.call.warn(
    isServiceParticipant(identity)
      ? `[Sala] «${identity}» parece del servicio pero no empieza por un prefijo conocido: no se acepta. Si es legítima, hay que añadir su forma en participantIdentity`
      : `[Invitados] Un aviso de traducción venía de «${identity}», que no es del servicio: se ignora`,
  );
  return false;
}

function startsWithAny(identity: string, prefixes: readonly string[]): boolean {
  const lowerCase = identity.toLowerCase();
  return prefixes.some((prefix) => lowerCase.startsWith(prefix));
}
