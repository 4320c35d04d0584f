import { asRecord, safeJsonParse } from '../../core/net';

/** Which parts of a translated voice note the chat shows. */
export interface VoiceNoteDisplayOptions {
  showOriginalAudio: boolean;
  showOriginalTranscription: boolean;
  showTranslatedAudio: boolean;
  showTranslatedTranscription: boolean;
}

export const SHOW_ALL: VoiceNoteDisplayOptions = {
  showOriginalAudio: true,
  showOriginalTranscription: true,
  showTranslatedAudio: true,
  showTranslatedTranscription: true,
};

/** For a note that was spoken in the listener's own language. */
export const SHOW_ORIGINAL: VoiceNoteDisplayOptions = {
  ...SHOW_ALL,
  showTranslatedAudio: false,
  showTranslatedTranscription: false,
};

/** Reads what is stored with the message. */
export function parseDisplayOptions(text: string | null | undefined): VoiceNoteDisplayOptions {
  return { ...SHOW_ALL, ...asRecord(safeJsonParse(text ?? '')) };
}
