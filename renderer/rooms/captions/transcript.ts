import type { TranscriptPacket } from './transcriptPackets';

/** One spoken segment, as the listener holds it. */
export interface TranscriptEntry {
  id: string;
  /** The speaker's identity. */
  sourceUser: string;
  displayName: string;
  sourceLanguage?: string;
  originalText?: string;
  /** In the listener's language, also where the speaker speaks it. */
  translatedText?: string;
  /** Into other languages: kept of one's own words, and of words in one's own language. */
  translations: readonly { language: string; text: string }[];
  /** In milliseconds. */
  timestamp: number;
  isMine: boolean;
}

interface TranscriptListener {
  myLanguage: string;
  /** The listener's identity in the room. */
  myUserId: string;
  /** The packet's running number: tells apart the segments without an id. */
  sequence: number;
}

export const TRANSCRIPT_MAX_ENTRIES = 50;

/** A new list; the given one stays as it is. */
export function mergeTranscriptPacket(
  entries: readonly TranscriptEntry[],
  packet: TranscriptPacket,
  { myLanguage, myUserId, sequence }: TranscriptListener,
): readonly TranscriptEntry[] {
  const { source_user: sourceUser, segment_id: segmentId } = packet;
  const isMine = myUserId !== '' && myUserId === sourceUser;
  const id = `${sourceUser}:${segmentId ?? `#${sequence}`}`;
  const existing = entries.find((entry) => entry.id === id);
  const displayName = packet.display_name ?? existing?.displayName ?? sourceUser;

  const lay = (changes: Partial<TranscriptEntry>): readonly TranscriptEntry[] => {
    if (existing) {
      return entries.map((entry) => (entry === existing ? { ...entry, ...changes } : entry));
    }
    const timestamp = Date.parse(packet.timestamp ?? '') || Date.now();
    const entry = { id, sourceUser, displayName, translations: [], timestamp, isMine, ...changes };
    return [...entries, entry].slice(-TRANSCRIPT_MAX_ENTRIES);
  };

  if (packet.type === 'original_transcript') {
    const { original_text: originalText, original_language: sourceLanguage } = packet;
    const isUnderstood = sourceLanguage === myLanguage && existing?.translatedText === undefined;
    return lay({
      originalText,
      sourceLanguage,
      displayName,
      ...(isUnderstood && { translatedText: originalText }),
    });
  }
  const { text, language, source_language: sourceLanguage } = packet;
  if (language === myLanguage) return lay({ translatedText: text, sourceLanguage, displayName });
  const isWanted = isMine || sourceLanguage === myLanguage;
  if (!isWanted || !existing || existing.translations.some((done) => done.language === language)) {
    return entries;
  }
  return lay({ translations: [...existing.translations, { language, text }] });
}

/** What every view shows as the segment's words. */
export function entryDisplayText({ translatedText, originalText }: TranscriptEntry): string {
  return translatedText ?? originalText ?? '';
}

export function speakerDisplayName(
  entry: TranscriptEntry,
  names: ReadonlyMap<string, string>,
  myDisplayName?: string,
  fallbackName = '',
): string {
  if (entry.isMine && myDisplayName) return myDisplayName;
  return names.get(entry.sourceUser) || entry.displayName || fallbackName;
}

/** For the element that shows an entry, so that programs can read it, too. */
export function transcriptMarkers(entry: TranscriptEntry, listenLanguage?: string) {
  const isTranslation = entry.translatedText !== undefined;
  return {
    'data-transcript-kind': isTranslation ? 'translation' : 'original',
    'data-transcript-language': isTranslation ? (listenLanguage ?? 'listen') : entry.sourceLanguage,
    'data-transcript-source-language': entry.sourceLanguage,
    'data-transcript-segment': entry.id,
    'data-transcript-speaker': entry.sourceUser,
  };
}
