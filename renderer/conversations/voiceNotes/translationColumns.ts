import type { MessageRow } from '../../../bridge';
import { pickTranslation } from '../languages';
import { SHOW_ORIGINAL, type VoiceNoteDisplayOptions } from './displayOptions';
import type { AudioTranslationMetadata } from './translatedArchive';

const SHOWN = [
  'translated_audio_path',
  'audio_translation_status',
  'transcription_text',
  'transcription_language',
  'translated_text',
  'translated_to',
] as const;

type StoredTranslation = Partial<Pick<MessageRow, (typeof SHOWN)[number]>>;

/** What the message holds of its translation, without what is empty. */
export function storedTranslation(message: MessageRow): StoredTranslation {
  return Object.fromEntries(
    SHOWN.map((column) => [column, message[column]]).filter(([, value]) => value),
  );
}

/** All that is stored of a translation. Nobody needs their own language said again. */
export function translationColumns(
  audioPath: string,
  metadata: AudioTranslationMetadata,
  order: { targetLanguage: string; displayOptions: VoiceNoteDisplayOptions },
): Partial<MessageRow> {
  const { source_language: spokenLanguage, source_audio, translations } = metadata;
  const { targetLanguage, displayOptions } = order;
  return {
    translated_audio_path: audioPath,
    audio_translation_status: 'completed',
    transcription_text: source_audio.transcribed_text ?? null,
    transcription_language: spokenLanguage ?? null,
    translated_text: pickTranslation(translations, targetLanguage),
    translated_to: targetLanguage,
    translation_timestamp: Date.now(),
    display_options: JSON.stringify(
      spokenLanguage === targetLanguage ? SHOW_ORIGINAL : displayOptions,
    ),
  };
}
