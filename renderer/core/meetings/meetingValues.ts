/*
 * Translates between the words of the meetings service and the app's own values, and turns
 * participants into people who can be found in a room. The parsers for status, role and reply
 * share one lookup that ignores case and logs unknown words, and each decides what to fall back
 * to. Participants pass through toMeetingPerson first; the two map builders then take its results
 * once the nulls are removed.
 */
import { logger } from '../log';

export type MeetingStatus = 'scheduled' | 'live' | 'ended' | 'cancelled';
export type MeetingRole = 'organizer' | 'copresenter' | 'attendee';
export type MeetingRsvp = 'accepted' | 'declined' | 'tentative';
/** Who may do something in a meeting. */
export type MeetingControl = 'everyone' | 'accounts_only' | 'organizer' | 'anyone';

/** Why a media room can't be built or joined. */
export const MEETING_ROOM_ERRORS = {
  NOT_AVAILABLE: 'MEETING_ROOM_NOT_AVAILABLE',
  JOIN_FAILED: 'MEETING_JOIN_FAILED',
} as const;

/** The service speaks Spanish or English, depending on its age. */
const STATUSES = new Map<string, MeetingStatus>([
  ['programada', 'scheduled'],
  ['scheduled', 'scheduled'],
  ['en_curso', 'live'],
  ['activa', 'live'],
  ['live', 'live'],
  ['terminada', 'ended'],
  ['finalizada', 'ended'],
  ['ended', 'ended'],
  ['cancelada', 'cancelled'],
  ['cancelled', 'cancelled'],
]);

/**
 * Each role has a Spanish and an English word here, so what roleToWire sends can be read back.
 */
const ROLES = new Map<string, MeetingRole>([
  ['organizador', 'organizer'],
  ['organizer', 'organizer'],
  ['copresentador', 'copresenter'],
  ['copresenter', 'copresenter'],
  ['asistente', 'attendee'],
  ['attendee', 'attendee'],
]);

/**
 * The Record type makes the compiler ask for a word here when a role is added.
 */
const WIRE_ROLES: Record<MeetingRole, string> = {
  organizer: 'organizador',
  copresenter: 'copresentador',
  attendee: 'asistente',
};

/**
 * The entries with undefined are known words for "no reply yet". Without them the result would be
 * the same, but lookUp would log a warning.
 */
const REPLIES = new Map<string, MeetingRsvp | undefined>([
  ['acepta', 'accepted'],
  ['aceptada', 'accepted'],
  ['accepted', 'accepted'],
  ['rechaza', 'declined'],
  ['rechazada', 'declined'],
  ['declined', 'declined'],
  ['quiza', 'tentative'],
  ['quizas', 'tentative'],
  ['quizá', 'tentative'],
  ['tal_vez', 'tentative'],
  ['provisional', 'tentative'],
  ['tentative', 'tentative'],
  ['sin_responder', undefined],
  ['pendiente', undefined],
  ['', undefined],
]);

/**
 * Missing or unknown words count as scheduled, so the caller needs no case for them.
 */
export function parseMeetingStatus(value: unknown): MeetingStatus {
  return lookUp(STATUSES, value, 'Estado desconocido') ?? 'scheduled';
}

/**
 * The fallback is the role with the fewest rights, so an unknown word never makes somebody an
 * organizer.
 */
export function parseMeetingRole(value: unknown): MeetingRole {
  return lookUp(ROLES, value, 'Rol desconocido') ?? 'attendee';
}

/** Nothing while the person has not replied. */
export function parseRsvp(value: unknown): MeetingRsvp | undefined {
  return lookUp(REPLIES, value, 'Respuesta desconocida');
}

/**
 * Unlike the other parsers, this one compares the exact spelling and logs nothing: "Everyone"
 * gives undefined.
 */
export function parseMeetingControl(value: unknown): MeetingControl | undefined {
  switch (value) {
    case 'everyone':
    case 'accounts_only':
    case 'organizer':
    case 'anyone':
      return value;
    default:
      return undefined;
  }
}

/** Whether somebody who doesn't lead the meeting may act, too. */
export function isOpenControl(control: MeetingControl | undefined): boolean {
  // An absent control doesn't count as open here, whereas isAllowedByControl lets everybody act on
  // it.
  return control !== undefined && control !== 'organizer';
}

export function roleToWire(role: MeetingRole): string {
  return WIRE_ROLES[role];
}

/**
 * The English words go out unchanged; parseRsvp knows them, too.
 */
export function rsvpToWire(rsvp: MeetingRsvp): string {
  return rsvp;
}

export interface MeetingPerson {
  identity: string;
  displayName: string;
  language?: string;
}

interface MeetingParticipant {
  userId?: string | null;
  email?: string | null;
  displayName?: string | null;
  participantIdentity?: string | null;
  isBot?: boolean;
  spokenLanguage?: string | null;
}

/** Null for a bot, and for somebody who can't be found in the room. */
export function toMeetingPerson(participant: MeetingParticipant): MeetingPerson | null {
  // With || an empty identity also gives way to the account.
  const identity = participant.participantIdentity || participant.userId;
  if (participant.isBot || !identity) return null;
  return {
    identity,
    displayName: participant.displayName || participant.email || identity,
    language: participant.spokenLanguage ?? undefined,
  };
}

export function namesByIdentity(people: MeetingPerson[]): Map<string, string> {
  // If an identity occurs twice, the later person's name wins.
  return new Map(people.map(({ identity, displayName }) => [identity, displayName]));
}

export function languagesByIdentity(people: MeetingPerson[]): Map<string, string> {
  // People without a language get no entry, so a lookup gives undefined for them.
  return new Map(
    people.flatMap(({ identity, language }) => (language ? [[identity, language]] : [])),
  );
}

function lookUp<Value>(table: Map<string, Value>, value: unknown, complaint: string) {
  if (typeof value !== 'string') return undefined;
  const word = value.toLowerCase();
  // Asking has() instead of testing the result keeps known words with an undefined value, such as
  // "pendiente", out of the log.
  if (!table.has(word)) logger.general.warn(`[Meetings] ${complaint} del servidor: "${value}"`);
  return table.get(word);
}
