import { asRecord, trimmedText } from '../../core/net';

/** One thing that somebody said in the call. */
export interface PhoneSubtitleLine {
  key: string;
  who: 'you' | 'phone';
  original: string | null;
  /** In the language of who hears it. */
  translation: string | null;
}

export type PhoneTranscriptPiece = { text: string; source: string; segment: string } & (
  | { kind: 'original' }
  | { kind: 'translation'; language: string }
);

export interface SubtitleContext {
  /** The person's own identity in the room. */
  me: string;
  myLanguage: string;
  phoneLanguage: string;
}

const MAX_SUBTITLE_LINES = 40;

/** Null for a packet that says nothing. */
export function parsePhoneTranscript(packet: unknown): PhoneTranscriptPiece | null {
  const { type, source_user, segment_id, original_text, text, language } = asRecord(packet);
  const source = trimmedText(source_user);
  const segment = typeof segment_id === 'number' ? String(segment_id) : trimmedText(segment_id);
  if (!source || !segment) return null;
  const original = type === 'original_transcript' && trimmedText(original_text);
  if (original) return { kind: 'original', text: original, source, segment };
  const translation = type === 'translation_text' && trimmedText(text);
  const into = trimmedText(language);
  if (!translation || !into) return null;
  return { kind: 'translation', text: translation, language: into, source, segment };
}

/** The same list when the piece brings nothing new. */
export function mergeSubtitleLine(
  lines: PhoneSubtitleLine[],
  piece: PhoneTranscriptPiece,
  { me, myLanguage, phoneLanguage }: SubtitleContext,
): PhoneSubtitleLine[] {
  const who = piece.source === me ? 'you' : 'phone';
  const hearsIn = who === 'you' ? phoneLanguage : myLanguage;
  if (piece.kind === 'translation' && piece.language !== hearsIn) return lines;
  const key = `${piece.source}#${piece.segment}`;
  const known = lines.find((line) => line.key === key);
  if (known?.[piece.kind] === piece.text) return lines;
  const line = known ?? { key, who, original: null, translation: null };
  const changed = { ...line, [piece.kind]: piece.text };
  if (known) return lines.map((other) => (other === known ? changed : other));
  return [...lines, changed].slice(-MAX_SUBTITLE_LINES);
}
