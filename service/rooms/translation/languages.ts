import type { DataPacket } from '@livekit/protocol';
import { isRecord } from '../../http';
import type { Participant } from '../room';

const LANGUAGE_TOPIC = 'tavio.language';
/** Under which names a participant's attributes may hold the spoken language; the first one wins. */
const ATTRIBUTE_KEYS = [
  'language',
  'source_language',
  'sourceLanguage',
  'spoken_language',
  'spokenLanguage',
];

/** "pt" for "pt-BR"; nothing for what is no language. */
function languageCode(value: unknown): string | undefined {
  return /^\s*([a-z]{2,3})(?:[-_]|\s*$)/i.exec(String(value ?? ''))?.[1]?.toLowerCase();
}

/** People may tell everybody in the room which language they speak. */
export function readDeclaration({ value }: DataPacket): string | undefined {
  if (value.case !== 'user' || value.value.topic !== LANGUAGE_TOPIC) return undefined;
  try {
    const packet: unknown = JSON.parse(Buffer.from(value.value.payload).toString('utf8'));
    const isDeclaration = isRecord(packet) && packet.type === 'language_declaration';
    return isDeclaration ? languageCode(packet.language) : undefined;
  } catch {
    return undefined;
  }
}

type Speaker = Pick<Participant, 'identity' | 'attributes' | 'spokenLanguage'>;
type Listener = Pick<Participant, 'identity' | 'listenLanguage'>;

export function spokenLanguageOf({ attributes, spokenLanguage }: Speaker): string {
  const told = ATTRIBUTE_KEYS.map((key) => languageCode(attributes[key])).find(Boolean);
  return told ?? languageCode(spokenLanguage) ?? '';
}

/**
 * The languages in which the others listen to a speaker, without the speaker's own. Nobody can
 * translate what is said in a language that isn't known.
 */
export function targetLanguages(speaker: Speaker, people: Listener[]): string[] {
  const spoken = spokenLanguageOf(speaker);
  if (!spoken) return [];
  const wanted = people
    .filter(({ identity }) => identity !== speaker.identity)
    .flatMap(({ listenLanguage }) => languageCode(listenLanguage) ?? []);
  return [...new Set(wanted)].filter((language) => language !== spoken);
}
