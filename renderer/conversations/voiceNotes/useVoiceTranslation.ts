import i18next from 'i18next';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import { getAutoTranslate } from '../../core/storage';
import type { VoiceGender } from '../../core/ui';
import { audioTranslationService } from './audioTranslationService';
import { parseDisplayOptions, SHOW_ALL, type VoiceNoteDisplayOptions } from './displayOptions';
import { storedTranslation, translationColumns } from './translationColumns';

/** What changes shortly after a note has come, such as its file's place, should not cut it off. */
const AUTOMATIC_DELAY_MS = 500;

export interface TranslationOrder {
  /** "unknown" when the service has to find out. */
  sourceLanguage?: string | null;
  targetLanguage: string;
  gender: VoiceGender;
  displayOptions: VoiceNoteDisplayOptions;
}

interface VoiceNote {
  message: MessageRow;
  /** Where its audio can be read; empty until it is there. */
  url: string;
  /** Of the person the conversation is with, when it is known. */
  senderLanguage?: string | null;
  onUpdateMessage: (id: string, changes: Partial<MessageRow>) => unknown;
}

/** What is known of a note in other words and another voice, and the way to have it made. */
export function useVoiceTranslation({ message, url, senderLanguage, onUpdateMessage }: VoiceNote) {
  const [translation, setTranslation] = useState(() => storedTranslation(message));
  const [displayOptions, showOptions] = useState(() =>
    parseDisplayOptions(message.display_options),
  );
  const [isProcessing, setIsProcessing] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** The one whose result is awaited. */
  const awaited = useRef<TranslationOrder>(null);
  const isReceived = message.is_local !== 1;
  const isTranslated = translation.audio_translation_status === 'completed';

  // What could not be stored stays on the screen, so only what the row gains counts.
  const gained = JSON.stringify(storedTranslation(message));
  useEffect(() => setTranslation((shown) => ({ ...shown, ...JSON.parse(gained) })), [gained]);

  /** Answers what went wrong, in words for the person. */
  async function translate(audio: string, order: TranslationOrder): Promise<string | null> {
    awaited.current = order;
    setIsProcessing(true);
    setError(null);
    const { sourceLanguage, targetLanguage, gender } = order;
    const result = await audioTranslationService.translateFromUrl(
      audio,
      targetLanguage,
      gender,
      sourceLanguage,
    );
    if (awaited.current !== order) return null;
    awaited.current = null;
    setIsProcessing(false);
    if (!result.success) return result.error;
    if (!result.metadata) return i18next.t('chat.voiceMessage.errorTranslatingGeneral');
    const columns = translationColumns(result.translatedAudioUrl, result.metadata, order);
    setTranslation(columns);
    showOptions(parseDisplayOptions(columns.display_options));
    onUpdateMessage(message.id, columns);
    return null;
  }

  const translateByItself = useEffectEvent(translate);
  const user = AuthStore((state) => state.user);
  const targetLanguage = user?.preferredLanguage || 'es';
  const gender = user?.voiceGender === 'female' ? 'female' : 'male';
  const isWaiting = isReceived && !isTranslated && url !== '';
  useEffect(() => {
    if (!isWaiting || awaited.current || !getAutoTranslate()) return;
    const order: TranslationOrder = {
      sourceLanguage: senderLanguage,
      targetLanguage,
      gender,
      displayOptions: SHOW_ALL,
    };
    const timer = setTimeout(() => {
      void translateByItself(url, order);
    }, AUTOMATIC_DELAY_MS);
    return () => {
      clearTimeout(timer);
      if (awaited.current !== order) return;
      awaited.current = null;
      setIsProcessing(false);
    };
  }, [isWaiting, url, senderLanguage, targetLanguage, gender]);

  return {
    translation,
    isProcessing,
    /** Why the last translation that the person asked for failed. */
    error,
    displayOptions,

    async process(order: TranslationOrder): Promise<void> {
      if (!url || awaited.current) return;
      const failure = await translate(url, order);
      if (failure) logger.messaging.error('[VoiceMessageBubble] Error en procesamiento:', failure);
      setError(failure);
    },

    changeDisplayOptions(options: VoiceNoteDisplayOptions): void {
      showOptions(options);
      onUpdateMessage(message.id, { display_options: JSON.stringify(options) });
    },
  };
}
