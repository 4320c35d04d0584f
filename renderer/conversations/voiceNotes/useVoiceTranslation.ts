import { useEffect, useEffectEvent, useRef, useState } from 'react';
import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { AuthStore } from '../../core/session';
import { getAutoTranslate } from '../../core/storage';
import { parseDisplayOptions, SHOW_ALL, type VoiceNoteDisplayOptions } from './displayOptions';
import {
  type NoteTranslation,
  runningTranslation,
  type TranslationOrder,
  translateNote,
} from './noteTranslations';
import { storedTranslation } from './translationColumns';

/** What changes shortly after a note has come, such as its file's place, should not cut it off. */
const AUTOMATIC_DELAY_MS = 500;

interface VoiceNote {
  message: MessageRow;
  /** Where its audio can be read; empty until it is there. */
  url: string;
  onUpdateMessage: (id: string, changes: Partial<MessageRow>) => unknown;
}

/** What is known of a note in other words and another voice, and the way to have it made. */
export function useVoiceTranslation({ message, url, onUpdateMessage }: VoiceNote) {
  const [translation, setTranslation] = useState(() => storedTranslation(message));
  const [displayOptions, showOptions] = useState(() =>
    parseDisplayOptions(message.display_options),
  );
  const [isProcessing, setIsProcessing] = useState(false);
  const [error, setError] = useState<string | null>(null);
  /** The one whose result is shown. */
  const awaited = useRef<Promise<NoteTranslation>>(null);
  const isReceived = message.is_local !== 1;
  const isTranslated = translation.audio_translation_status === 'completed';

  // What could not be stored stays on the screen, so only what the row gains counts.
  const gained = JSON.stringify(storedTranslation(message));
  useEffect(() => setTranslation((shown) => ({ ...shown, ...JSON.parse(gained) })), [gained]);

  /** Answers what went wrong, in words for the person. */
  async function follow(running: Promise<NoteTranslation>): Promise<string | null> {
    awaited.current = running;
    setIsProcessing(true);
    setError(null);
    const result = await running;
    if (awaited.current !== running) return null;
    awaited.current = null;
    setIsProcessing(false);
    if ('error' in result) return result.error;
    setTranslation(result.columns);
    showOptions(parseDisplayOptions(result.columns.display_options));
    return null;
  }
  const translate = (order: TranslationOrder) =>
    follow(translateNote(message.id, url, order, onUpdateMessage));

  const goOn = useEffectEvent(() => {
    const running = runningTranslation(message.id);
    if (running) void follow(running);
  });
  // The chat may have been left and opened again meanwhile.
  useEffect(() => goOn(), []);

  const translateByItself = useEffectEvent(translate);
  const user = AuthStore((state) => state.user);
  const targetLanguage = user?.preferredLanguage || 'es';
  const gender = user?.voiceGender === 'female' ? 'female' : 'male';
  const isWaiting = isReceived && !isTranslated && url !== '';
  useEffect(() => {
    if (!isWaiting || !getAutoTranslate()) return;
    const order: TranslationOrder = {
      targetLanguage,
      gender,
      displayOptions: SHOW_ALL,
      isAutomatic: true,
    };
    const timer = setTimeout(() => void translateByItself(order), AUTOMATIC_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isWaiting, targetLanguage, gender]);

  return {
    translation,
    isProcessing,
    /** Why the last translation that the person asked for failed. */
    error,
    displayOptions,

    async process(order: Omit<TranslationOrder, 'isAutomatic'>): Promise<void> {
      if (!url || awaited.current) return;
      const failure = await translate({ ...order, isAutomatic: false });
      if (failure) logger.messaging.error('[VoiceMessageBubble] Error en procesamiento:', failure);
      setError(failure);
    },

    changeDisplayOptions(options: VoiceNoteDisplayOptions): void {
      showOptions(options);
      onUpdateMessage(message.id, { display_options: JSON.stringify(options) });
    },
  };
}
