import type { RemoteParticipant } from 'livekit-client';
import {
  asRecord,
  nonEmptyText,
  parseLanguageCode,
  safeJsonParse,
  trimmedText,
} from '../../core/net';
import { decodeDataPacket } from '../conventions';

/** Fields that may tell a participant's spoken language, the best one first. */
const LANGUAGE_ATTRIBUTE_KEYS = [
  'language',
  'source_language',
  'sourceLanguage',
  'spoken_language',
  'spokenLanguage',
];

interface LanguageDeclaration {
  type: 'language_declaration';
  /** What the packet says of its sender; who really sent it counts more. */
  identity: string;
  language: string;
  display_name?: string;
}

interface LanguageRequest {
  type: 'language_request';
  /** Absent when everybody who has told no language is asked. */
  target?: string;
  from_name?: string;
}

/** Short codes by identity. */
export type LanguagesByIdentity = Record<string, string>;

type Person = Pick<RemoteParticipant, 'identity' | 'name' | 'attributes' | 'metadata'>;

export function parseLanguagePacket(
  bytes: Uint8Array,
): LanguageDeclaration | LanguageRequest | null {
  const packet = decodeDataPacket(bytes);
  if (packet?.type === 'language_request') {
    const { type, target, from_name } = packet;
    return { type, target: nonEmptyText(target), from_name: nonEmptyText(from_name) };
  }
  if (packet?.type !== 'language_declaration') return null;
  const identity = trimmedText(packet.identity);
  const language = parseLanguageCode(packet.language);
  if (!identity || !language) return null;
  return { type: packet.type, identity, language, display_name: nonEmptyText(packet.display_name) };
}

export function isLanguageRequestForMe(
  { target }: LanguageRequest,
  myIdentity: string | undefined,
  hasSpokenLanguage: boolean,
): boolean {
  return target ? target === myIdentity : !hasSpokenLanguage;
}

/** What somebody's own room entry says counts before what the service knows, and that before packets. */
export function resolveParticipantLanguages(
  people: readonly Person[],
  declared: LanguagesByIdentity,
  known: LanguagesByIdentity,
): LanguagesByIdentity {
  return Object.fromEntries(
    people.flatMap((person) => {
      const { identity } = person;
      const language =
        firstLanguage(person.attributes) ??
        languageOfMetadata(person.metadata) ??
        parseLanguageCode(known[identity]) ??
        parseLanguageCode(declared[identity]);
      return language ? [[identity, language]] : [];
    }),
  );
}

export interface UndeclaredParticipant {
  identity: string;
  displayName: string;
}

export function undeclaredParticipants(
  people: readonly Person[],
  languages: LanguagesByIdentity,
  names: Record<string, string>,
): UndeclaredParticipant[] {
  return people
    .filter(({ identity }) => !languages[identity])
    .map(({ identity, name }) => ({ identity, displayName: names[identity] || name || identity }));
}

/** A record of fields, or just the language. */
function languageOfMetadata(metadata = ''): string | undefined {
  const fields = metadata.trim().startsWith('{') ? safeJsonParse(metadata) : null;
  return fields ? firstLanguage(asRecord(fields)) : parseLanguageCode(metadata);
}

function firstLanguage(fields: Record<string, unknown>): string | undefined {
  return LANGUAGE_ATTRIBUTE_KEYS.map((key) => parseLanguageCode(fields[key])).find(Boolean);
}
