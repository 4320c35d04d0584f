import type { MessageRow } from '../../../bridge';

/** A corrected text, without what was found out about the one before: it may say something else. */
export function correctedText(text: string): Partial<MessageRow> {
  return {
    text,
    detected_language: null,
    detection_confidence: null,
    translated_text: null,
    translated_to: null,
    translation_timestamp: null,
  };
}
