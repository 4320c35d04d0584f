/*
 * Turns transcript entries into the plain text that a person saves, and makes the name of the file
 * for it. Each entry becomes a block: a head line with time, speaker and words, then indented
 * lines for a differing original and for the translations, with a blank line between blocks.
 */
import { formatTimeHMS } from '../../core/times';
import { entryDisplayText, speakerDisplayName, type TranscriptEntry } from './transcript';
import { toOneLine } from './transcriptPackets';

const NOT_IN_FILE_NAMES = /[\\/:*?"<>|]/g;
/** Of a date as text, up to the minute. */
const MINUTE_LENGTH = 16;

const BELOW = ' '.repeat(10);

/** The transcript as a person saves it. */
export function transcriptToText(
  entries: readonly TranscriptEntry[],
  locale: string,
  names: ReadonlyMap<string, string> = new Map(),
  myDisplayName?: string,
  fallbackName = '',
): string {
  return entries
    .map((entry) => {
      const { originalText, translatedText, sourceLanguage = '', translations } = entry;
      const name = toOneLine(speakerDisplayName(entry, names, myDisplayName, fallbackName));
      const time = formatTimeHMS(entry.timestamp, locale);
      // Where the speaker uses the listener's language both texts are the same, and a second line
      // would only repeat the head line.
      const hasBoth = originalText && translatedText && originalText !== translatedText;
      return [
        `[${time}] ${name} (${sourceLanguage}): ${entryDisplayText(entry)}`,
        ...(hasBoth ? [`${BELOW}original: ${originalText}`] : []),
        ...translations.map(({ language, text }) => `${BELOW}→ ${language}: ${text}`),
      ].join('\n');
    })
    .join('\n\n');
}

export function transcriptFileName(roomName: string, date = new Date()): string {
  // A name such as 'a/b' becomes 'a-b'; one that is blank after trimming gives way to 'reunion'.
  const name = roomName.replace(NOT_IN_FILE_NAMES, '-').trim() || 'reunion';
  return `${name}-${date.toISOString().slice(0, MINUTE_LENGTH).replace(/[:T]/g, '-')}.txt`;
}
