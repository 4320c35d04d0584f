import { nonEmptyText, readName } from '../../core/net';
import { decodeDataPacket } from '../conventions';

/** What somebody said, or what a translator made of it. */
export type TranscriptPacket = OriginalPacket | TranslationPacket;

interface SegmentPacket {
  /** The identity of who speaks. */
  source_user: string;
  display_name?: string;
  segment_id?: string;
  /** A date as text. */
  timestamp?: string;
}

interface OriginalPacket extends SegmentPacket {
  type: 'original_transcript';
  original_text: string;
  original_language?: string;
}

interface TranslationPacket extends SegmentPacket {
  type: 'translation_text';
  text: string;
  /** Into which it is translated. */
  language: string;
  source_language?: string;
}

/** Nobody says more in one breath. Somebody who sends more would hold up the screens of all the others. */
const LONGEST_TEXT = 4000;

/** Nor does any language have a longer code. */
const LONGEST_LANGUAGE = 12;

/** Null for anything else. With a sender, the words are the sender's, whomever the packet names. */
export function parseTranscriptPacket(
  payload: Uint8Array,
  senderIdentity?: string,
): TranscriptPacket | null {
  const packet = decodeDataPacket(payload);
  const speaker = senderIdentity ?? nonEmptyText(packet?.source_user);
  if (!packet || !speaker) return null;
  const segment = {
    source_user: speaker,
    display_name: readName(readLine(packet.display_name)),
    segment_id: nonEmptyText(packet.segment_id),
    timestamp: nonEmptyText(packet.timestamp),
  };
  if (packet.type === 'original_transcript') {
    const words = readLine(packet.original_text);
    const language = readLanguage(packet.original_language);
    return words
      ? { ...segment, type: packet.type, original_text: words, original_language: language }
      : null;
  }
  const text = readLine(packet.text);
  const language = readLanguage(packet.language);
  if (packet.type !== 'translation_text' || !text || !language) return null;
  const source_language = readLanguage(packet.source_language);
  return { ...segment, type: packet.type, text, language, source_language };
}

function readLine(value: unknown): string | undefined {
  const text = nonEmptyText(value);
  return text && toOneLine(text.slice(0, LONGEST_TEXT));
}

function readLanguage(value: unknown): string | undefined {
  const language = readLine(value);
  return language && language.length <= LONGEST_LANGUAGE ? language : undefined;
}

/** In a saved transcript a new line would look like the words of somebody else. */
export function toOneLine(text: string): string {
  return text.replace(/[\s\p{Cc}]+/gu, ' ');
}
